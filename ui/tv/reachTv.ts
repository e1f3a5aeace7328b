import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'

/**
 * The delay before the text "Connecting…" is shown. If there is a connection already, the TV answers earlier, and the
 * text would only flicker.
 */
export const QUICK_MS = 300

interface ReachOptions {
  /** Called if connecting takes longer than `QUICK_MS`. */
  onConnecting?: () => void
  /** The time of the user's click, if other work came first. A TV that was switched off since isn't woken. */
  wantedAt?: number
}

/**
 * Connects a TV, so that the following requests can use it. If necessary, wakes the TV, and waits until the user allows
 * the connection on the TV. If the TV doesn't answer, the host tells the user in a dialog before the promise rejects.
 */
export async function reachTv(tv: WindowTv, { onConnecting, wantedAt }: ReachOptions = {}): Promise<void> {
  const timer = onConnecting && window.setTimeout(onConnecting, QUICK_MS)
  try {
    await hostBridge.tvConnection.reach(tv, wantedAt)
  } finally {
    window.clearTimeout(timer)
  }
}
