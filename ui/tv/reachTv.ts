import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'

/**
 * The delay before the text "Connecting…" is shown. A connected TV answers earlier, and the text would only flicker.
 */
const QUICK_MS = 300

interface ReachOptions {
  /** Called if connecting takes longer than `QUICK_MS`. */
  onConnecting?: () => void
}

/**
 * Connects a TV before work on it. Wakes the TV, or waits until its owner allows the connection, if necessary. If the
 * TV doesn't answer, the host shows a dialog, and the promise rejects after that.
 */
export async function reachTv(tv: WindowTv, { onConnecting }: ReachOptions = {}): Promise<void> {
  const timer = onConnecting && window.setTimeout(onConnecting, QUICK_MS)
  try {
    await hostBridge.tvConnection.reach(tv)
  } finally {
    window.clearTimeout(timer)
  }
}
