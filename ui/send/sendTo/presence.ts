import type { Artwork } from '../../../shared/artwork'
import type { TvPresence } from '../../../shared/bridge/sending'
import type { HostTvKey } from '../../../shared/tvKeys'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'

/** The TVs that already have an artwork, with any crop or mat. */
export type Presences = ReadonlyMap<HostTvKey, TvPresence>

export const nowhere: Presences = new Map()

/** The host may ask a TV, which can take long. The send doesn't wait longer than this. */
const lookupLimitMs = 3000

/** Finds the TVs that have the artwork. Returns none for several artworks, and if the lookup fails or takes too long. */
export async function lookUpPresence(images: readonly Artwork[]): Promise<Presences> {
  if (images.length !== 1) return nowhere
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The lookup takes too long')), lookupLimitMs)
  })
  try {
    const [presence] = await Promise.race([hostBridge.tvTracking.getSourcePresence([...images]), limit])
    return new Map(presence?.tvs.filter(({ contentId }) => contentId).map((entry) => [entry.tvKey, entry]))
  } catch {
    return nowhere
  } finally {
    clearTimeout(timer)
  }
}

/** The host's key of a saved TV is its address, because saved records contain no device id. */
export const presenceOn = (tv: WindowTv, presences: Presences): TvPresence | null =>
  presences.get(tv.ip) ?? null
