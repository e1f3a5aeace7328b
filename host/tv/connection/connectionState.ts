import type { TvConnectionState } from '../../../shared/bridge/tv'

/**
 * What a connection is doing. Each failure leads back to "off", and so does the loss of the connection.
 *
 *     off → checking ─────────────→ opening → waiting ─────────────→ ready ⇄ asleep
 *               └→ asking (newer TVs) ↗          └→ asking (older TVs) ↗
 *
 * - After "Deny", the state is "off". The window says so (`allowPromptTexts.ts`), and Orvella remembers it, also after
 *   a restart. It connects the TV again only if the user wants it, and the TV then asks again.
 * - If nobody answers the question, the state is "off", too. The pool tries again, and the TV asks again. After three
 *   ignored questions in a row, this counts as "Deny".
 * - After a power cut, the state is "off" as soon as the TV has left some pings unanswered. Then the pool tries again
 *   and again, with growing pauses, but never wakes the TV.
 * - If the TV has got a new address, "checking" fails, and the pool searches for the TV. When the TV is found, the pool
 *   starts again with the new address.
 */
export type ConnectionState =
  | 'off'
  /** Orvella asks the TV at the saved address who it is. The TV may still be waking up. */
  | 'checking'
  /** The TV shows the question whether to allow Orvella. */
  | 'asking'
  /** Orvella opens the channel to the TV's art application. */
  | 'opening'
  /** The channel is open, and the TV hasn't said yet whether it lets Orvella in. */
  | 'waiting'
  | 'ready'
  /**
   * The TV has reported that it is going to standby. The window and all other callers see it as disconnected. If its
   * channel stays open, the TV reports there when it is on again.
   */
  | 'asleep'

/** What the window and error reports call these states. */
export const reportedStates: Record<ConnectionState, TvConnectionState> = {
  off: 'disconnected',
  checking: 'pre-check',
  asking: 'awaiting_authorization',
  opening: 'connecting',
  waiting: 'connecting',
  ready: 'authorized',
  asleep: 'disconnected',
}
