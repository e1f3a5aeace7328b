import type { TvConnectionState } from '../../shared/bridge/tv'

export type TvAvailability = 'ready' | 'connecting' | 'awaiting' | 'none'

/** Reduces the connection states to the four that screens tell apart. */
export function availabilityOf(state: TvConnectionState | undefined): TvAvailability {
  if (state === 'authorized') return 'ready'
  if (state === 'awaiting_authorization') return 'awaiting'
  return state === 'connecting' || state === 'pre-check' ? 'connecting' : 'none'
}
