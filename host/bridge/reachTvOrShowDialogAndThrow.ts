import type { TvRecord } from '../../shared/bridge/tv'
import { tvNameOrNull } from '../../shared/tvName'
import type { RequestContext } from './registry'
import { getDialogIcon } from '../desktop/dialogIcon'
import type { Host } from '../host'
import { TvUnreachableError } from '../tv/tvErrors'
import type { WakeReason } from '../tv/wakeReason'

interface DialogOptions {
  /** If true, the request fails before the user has closed the dialog. */
  failsBeforeDialogCloses?: boolean
  /** Aborted if the user stops waiting for the TV. The request then fails without a dialog. */
  signal?: AbortSignal
}

/**
 * Connects a TV for a request, and throws if that fails. If the user has made the request in the window, the TV asks
 * for permission again after a refusal, and a dialog appears if the TV can't be reached. Neither happens for AI
 * assistants.
 */
export async function reachTvOrShowDialogAndThrow(
  host: Pick<Host, 'desktop' | 'tvConnections' | 'windows'>,
  context: RequestContext,
  tv: TvRecord,
  reason: WakeReason,
  { failsBeforeDialogCloses = false, signal }: DialogOptions = {},
): Promise<void> {
  const isForPerson = context.page !== null && !context.fromAssistant
  try {
    await host.tvConnections.reach(tv, reason, { asksAgain: isForPerson, signal })
  } catch (error) {
    if (error instanceof TvUnreachableError && isForPerson && !signal?.aborted) {
      const closed = showUnreachableDialog(host, context, host.tvConnections.savedRecordOrGiven(tv))
      if (!failsBeforeDialogCloses) await closed
    }
    throw error
  }
}

async function showUnreachableDialog(
  { desktop, windows }: Pick<Host, 'desktop' | 'windows'>,
  { page }: RequestContext,
  tv: TvRecord,
): Promise<void> {
  const address = tv.ip ? `${tv.ip}:8001` : 'the selected TV'
  await desktop.showMessageBox(
    {
      type: 'warning',
      title: 'TV Not Reachable',
      message: `Couldn't reach ${tvNameOrNull(tv) ?? 'Your TV'}.`,
      detail: `Orvella couldn't reach ${address}.\n\nMake sure the TV is on, connected to the same network, and not asleep, then try again.`,
      buttons: ['OK'],
      defaultId: 0,
      cancelId: 0,
      noLink: true,
      icon: getDialogIcon(desktop),
    },
    page?.window ?? windows.mainOrOnboardingWindow(),
  )
}
