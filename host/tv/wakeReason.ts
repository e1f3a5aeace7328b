import type { TvKey } from '../../shared/tvKeys'

/**
 * Who wants a TV to be on, and since when. Orvella can't send a wake-up packet without such a reason, and the log names
 * it. Code that has no reason passes null instead. It then uses the TVs that are on, and leaves the others off.
 *
 * Create the reason once for each click, and pass it on to all work that follows from this click. If the TV is switched
 * off during this work, the same reason doesn't wake it again.
 */
export interface WakeReason {
  text:
    | `a person ${string}`
    /** Only automations that run at most once a day may wake TVs. */
    | `the automation ${string}`
    | 'Orvella was started, and "Auto-Reconnect" is on'
  /** The time of the click, or of the automation's start. */
  since: number
  /** The TVs that may be switched on. If this is missing, all TVs may be. */
  tvKeys?: readonly TvKey[]
}

/** Whether the caller of `reach` may switch this TV on. */
export const allowsWaking = (reason: WakeReason | null, tvKey: TvKey): reason is WakeReason =>
  reason !== null && (reason.tvKeys?.includes(tvKey) ?? true)

export const newWakeReason = (text: WakeReason['text'], since = Date.now()): WakeReason => ({ text, since })
