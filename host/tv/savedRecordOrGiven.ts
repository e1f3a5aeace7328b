import type { SavedTv } from '../../shared/bridge/settings'
import { isSameTv, tvKeyOf, type TvIdentity } from '../../shared/tvKeys'

/**
 * Returns the host's saved record of a TV, because the caller's record may have an old address. Returns `tv` itself if
 * no record with an address is saved.
 */
export function savedRecordOrGiven<T extends TvIdentity>(tv: T, savedTvs: readonly SavedTv[]): T | SavedTv {
  const reachable = savedTvs.filter(({ ip }) => ip)
  return (
    reachable.find(({ deviceKey }) => deviceKey === tvKeyOf(tv)) ??
    reachable.find((saved) => isSameTv(saved, tv)) ??
    tv
  )
}
