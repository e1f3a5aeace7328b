import { messageOf } from '../../shared/messageOf'
import { sendReport } from '../diagnostics/sendReport'
import type { MultiTvSnapshot } from '../diagnostics/multiTvDiagnostics'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const diagnosticsHandlers = (host: Host): Handlers => ({
  'diagnostics.sendReport': async (_context, { email, autoReconnect } = {}) => {
    try {
      const options = { email, autoReconnect, includeHeavyDiagnostics: true }
      const { reportId } = await sendReport(host, host.pool.connectedTv, snapshotOrNull(host), options)
      return { success: true, reportId }
    } catch (error) {
      return { success: false, error: messageOf(error) }
    }
  },
})

function snapshotOrNull({ multiTvDiagnostics }: Pick<Host, 'multiTvDiagnostics'>): MultiTvSnapshot | null {
  try {
    return multiTvDiagnostics.snapshot()
  } catch (error) {
    console.warn('[Diagnostics] The report is sent without its list of TVs:', error)
    return null
  }
}
