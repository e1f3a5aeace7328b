import toast from 'react-hot-toast'
import { rejectionOnLaterAbort } from '../../../shared/rejectionOnLaterAbort'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'

/**
 * The delay before the text "Connecting…" is shown. If there is a connection already, the TV answers earlier, and the
 * text would only flicker.
 */
export const SHOW_CONNECTING_AFTER_MS = 300
/** The delay before a message explains why connecting takes so long. */
const SLOW_MS = 6000
/** The longest time for which this message is shown. After it, the host tells the user that it can't reach the TV. */
const EXPLANATION_MS = 24_000

interface ReachOptions {
  /** Called if connecting takes longer than `SHOW_CONNECTING_AFTER_MS`. */
  onConnecting?: () => void
  /**
   * The time of the user's click, if other work has run since. A TV that was switched off after this time isn't woken.
   */
  wantedAt?: number
  /**
   * Aborted if the user stops waiting. The promise then rejects at once, the TV is no longer woken, and no message
   * about it appears.
   */
  signal?: AbortSignal
}

/**
 * Connects a TV, so that the following requests can use it. If necessary, wakes the TV, and waits until the user allows
 * the connection on the TV. If the TV doesn't answer, the host tells the user in a dialog before the promise rejects.
 */
export async function connectTvOrShowDialogAndThrow(
  tv: WindowTv,
  { onConnecting, wantedAt, signal }: ReachOptions = {},
): Promise<void> {
  const waitId = crypto.randomUUID()
  const quick = window.setTimeout(() => onConnecting?.(), SHOW_CONNECTING_AFTER_MS)
  const stopExplaining = explainIfSlow(tv)
  const stopWaiting = () => {
    stopExplaining()
    hostBridge.tvConnection.stopWaiting(waitId).catch(() => {})
  }
  signal?.addEventListener('abort', stopWaiting)
  try {
    const reached = hostBridge.tvConnection.reach(tv, { wantedAt, waitId })
    await (signal ? Promise.race([reached, rejectionOnLaterAbort(signal)]) : reached)
  } finally {
    signal?.removeEventListener('abort', stopWaiting)
    window.clearTimeout(quick)
    stopExplaining()
  }
}

/**
 * After `SLOW_MS`, a message explains why connecting takes so long, unless the TV is asking for permission. Returns a
 * function that removes the message.
 */
function explainIfSlow(tv: WindowTv): () => void {
  const id = `slow-${tvKeyOf(tv)}`
  let isWaiting = true
  const explain = async () => {
    const states = await hostBridge.walls.getStatus().catch(() => [])
    const isAsking = states.some(
      ({ tvKey, state }) => tvKey === tvKeyOf(tv) && state === 'awaiting_authorization',
    )
    if (!isWaiting || isAsking) return
    const text = `${tvNameOf(tv)} doesn't answer yet. If it is asleep, it can take half a minute to wake up.`
    toast.loading(text, { id, duration: EXPLANATION_MS })
  }
  const timer = window.setTimeout(() => void explain(), SLOW_MS)
  return () => {
    isWaiting = false
    window.clearTimeout(timer)
    toast.dismiss(id)
  }
}
