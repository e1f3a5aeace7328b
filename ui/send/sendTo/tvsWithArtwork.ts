import type { Artwork } from '../../../shared/artwork'
import type { TvPresence } from '../../../shared/bridge/sending'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'

/** The TVs that already have an artwork, with any crop or mat. */
export type Presences = ReadonlyMap<TvKey, TvPresence>

export const noPresences: Presences = new Map()

/** How long a send waits for the host's answer, in milliseconds. */
const lookupLimitMs = 3000

/** Finds the TVs that already have the artwork. Returns an empty map if the lookup fails or takes too long. */
export async function findArtworkPresenceByTv(artwork: Artwork): Promise<Presences> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The lookup takes too long')), lookupLimitMs)
  })
  try {
    const [presence] = await Promise.race([hostBridge.tvTracking.getSourcePresence([artwork]), limit])
    return new Map(presence?.tvs.filter(({ contentId }) => contentId).map((entry) => [entry.tvKey, entry]))
  } catch {
    return noPresences
  } finally {
    clearTimeout(timer)
  }
}

/** What the host knows about the artwork on this TV; null if the TV doesn't have it. */
export const artworkPresenceOnTv = (tv: WindowTv, presences: Presences): TvPresence | null =>
  presences.get(tvKeyOf(tv) ?? '') ?? null
