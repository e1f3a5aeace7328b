import type { SavedTv } from '../../shared/bridge/settings'
import type { TvDeviceKey } from '../../shared/tvKeys'

/** The user's TVs as the account keeps them for all their computers. */
export interface RemoteTvState {
  tvs: SavedTv[]
  primaryDeviceKey: TvDeviceKey | null
  autoReconnectEnabled: boolean
}

/** What this computer learns about a TV and the account doesn't keep. */
export const LOCAL_ONLY_TV_FIELDS = ['orientation'] as const satisfies (keyof SavedTv)[]

export const isRemoteTvStateEmpty = ({
  tvs,
  primaryDeviceKey,
  autoReconnectEnabled,
}: Partial<RemoteTvState>): boolean => !tvs?.length && !primaryDeviceKey && !autoReconnectEnabled
