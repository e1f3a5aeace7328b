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
 * Connects a TV before work on it, even if it is asleep or must first ask its owner for permission. If the TV doesn't
 * answer, the host shows a dialog before this rejects.
 */
export async function reachTv(tv: WindowTv, { onConnecting }: ReachOptions = {}): Promise<void> {
  const timer = onConnecting && window.setTimeout(onConnecting, QUICK_MS)
  try {
    await hostBridge.tvConnection.reach(tv)
  } finally {
    window.clearTimeout(timer)
  }
}
