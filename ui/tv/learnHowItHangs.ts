import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'
import { normalizeOrientation } from './tvOrientation'

const longestWaitMs = 3000
const lookAgainMs = 50

/** These never say how they hang, and nobody waits for them again. */
const silentTvs = new Set<string>()

/**
 * Only the pool's connection asks a TV how it hangs, and it may come long after the one that sends. For a TV that has
 * never told, this brings it at once, and waits until the pictures for it have their shape.
 */
export async function learnHowItHangs(tv: WindowTv, haveShape: () => boolean): Promise<void> {
  if (normalizeOrientation(tv.orientation) || silentTvs.has(tv.ip)) return
  await hostBridge.walls.retryOffline().catch(() => {})
  for (const end = Date.now() + longestWaitMs; Date.now() < end;) {
    if (haveShape()) return
    await new Promise((resolve) => setTimeout(resolve, lookAgainMs))
  }
  silentTvs.add(tv.ip)
}
