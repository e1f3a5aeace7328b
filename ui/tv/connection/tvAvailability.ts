import type { TvConnectionState } from '../../../shared/bridge/tv'

export type TvAvailability = 'ready' | 'connecting' | 'awaiting' | 'none'

/**
 * Reduces the connection states to the four that screens tell apart. While the host only checks whether the TV is on
 * ("pre-check"), the result is "none". For a TV that is off, this check is repeated again and again and takes 11 s each
 * time, and the user must be able to wake the TV meanwhile.
 */
export function availabilityOf(state: TvConnectionState | undefined): TvAvailability {
  if (state === 'authorized') return 'ready'
  if (state === 'awaiting_authorization') return 'awaiting'
  return state === 'connecting' ? 'connecting' : 'none'
}
