import type { TvConnectionState } from '../../../shared/bridge/tv'

/**
 * What a connection is doing. Each failure leads back to "off", and so does the loss of the connection.
 *
 *     off → checking ─────────────→ opening → waiting ─────────────→ ready
 *               └→ asking (newer TVs) ↗          └→ asking (older TVs) ↗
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

/** What the window and error reports call these states. */
export const reportedStates: Record<ConnectionState, TvConnectionState> = {
  off: 'disconnected',
  checking: 'pre-check',
  asking: 'awaiting_authorization',
  opening: 'connecting',
  waiting: 'awaiting_authorization',
  ready: 'authorized',
}
