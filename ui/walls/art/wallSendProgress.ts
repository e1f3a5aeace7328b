import type { WallSendRequest } from '../../../shared/bridge/scenesAndWalls'
import type { TvKey } from '../../../shared/tvKeys'
import { hostBridge } from '../../bridge'
import { Observable } from '../../parts/observable'
import { recipientTvKeysOf } from './wallSend'

export interface SendStatus {
  status: 'waiting' | 'sending' | 'done' | 'failed'
  /**
   * Which of the TV's pictures is being sent. `index` starts at 0. There is no progress if the TV gets only one
   * picture.
   */
  progress?: { index: number; total: number }
}

export type SendStatuses = Readonly<Record<TvKey, SendStatus>>

const statusStaysMs = 1500
const none: SendStatuses = {}

/**
 * The progress of sends on each TV. Also contains sends that an automation has started. It doesn't belong to the wall's
 * screen, because the user may leave the screen during a send and return before its end.
 */
export class WallSendProgress {
  readonly statuses = new Observable(none)
  /** The request of this wall that was started last, as JSON. Null once that request has ended. */
  private sending: string | null = null
  private cleaning: number | undefined

  /** Call this when the wall is gone. */
  readonly stopListening = hostBridge.walls.onSendProgress((event) => {
    const { tvKey, status } = event
    const progress =
      event.status === 'sending' && event.total > 1 ? { index: event.index, total: event.total } : undefined
    const all = this.statuses.get()
    this.statuses.set({ ...all, [tvKey]: { status, progress: progress ?? all[tvKey]?.progress } })
    // Removes the status of a send that was started elsewhere, for example by an automation. `sendUnlessRunning`
    // removes the statuses of this wall's own requests.
    if (this.sending || status === 'sending') return
    window.setTimeout(() => {
      const { [tvKey]: current, ...others } = this.statuses.get()
      if (current?.status === status) this.statuses.set(others)
    }, statusStaysMs)
  })

  /**
   * Runs the send of a request. Does nothing if the same request is being sent already, so that a second click doesn't
   * send twice. Other art can be sent in the meantime, because a TV that is off may take a while.
   */
  async sendUnlessRunning(request: WallSendRequest, send: () => Promise<void>): Promise<void> {
    const content = JSON.stringify(request)
    if (this.sending === content) return
    this.sending = content
    // Stops the timer of the previous send, which would remove the statuses of this send too early.
    window.clearTimeout(this.cleaning)
    this.statuses.set(
      Object.fromEntries(recipientTvKeysOf(request).map((tvKey) => [tvKey, { status: 'waiting' }])),
    )
    await send()
    if (this.sending !== content) return
    this.sending = null
    this.cleaning = window.setTimeout(() => this.statuses.set(none), statusStaysMs)
  }
}
