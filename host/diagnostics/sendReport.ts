import type { Host } from '../host'
import { toLoggable } from '../storage/toLoggable'
import type { TvConnection } from '../tv/connection/tvConnection'
import { formatSlackMessage } from './slackMessage'
import { postToSlack, errorMessageWithoutWebhook } from './slackWebhook'
import { gatherReport, type DiagnosticReport, type ReportOptions, type ReportSources } from './gatherReport'
import type { MultiTvSnapshot } from './multiTvDiagnostics'

type Services = ReportSources & Pick<Host, 'account' | 'configuration'>

const CHAT_TIMEOUT_MS = 10_000

/**
 * Stores a diagnostic report on the account server, and posts a summary in the developers' chat. Throws if the user is
 * signed out or the report can't be stored. If only the chat fails, the error is logged.
 */
export async function sendReport(
  services: Services,
  connection: TvConnection | null,
  multiTv: MultiTvSnapshot | null,
  options: ReportOptions,
  chatTimeoutMs = CHAT_TIMEOUT_MS,
): Promise<{ success: true; reportId: string; expiresAt: string }> {
  const { account, configuration } = services
  const failure = new Error('Failed to send diagnostic report')
  if (!account.hasAuthenticatedSession()) throw failure

  const gathered = await gatherReport(services, connection, multiTv, options)
  const report = toLoggable(gathered) as DiagnosticReport
  const kept = await account.createDiagnosticReport(report).catch((error: unknown) => {
    console.error('Failed to upload diagnostic report:', error)
    throw failure
  })

  const { chatWebhook } = configuration
  try {
    if (!chatWebhook) throw new Error('No webhook is set')
    await postToSlack(formatSlackMessage(report, kept), chatWebhook, chatTimeoutMs)
  } catch (error) {
    console.error(
      'Failed to deliver diagnostic report to Slack:',
      errorMessageWithoutWebhook(chatWebhook, error),
    )
  }
  return { success: true, ...kept }
}
