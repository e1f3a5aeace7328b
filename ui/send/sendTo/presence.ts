import type { Artwork } from '../../../shared/artwork'
import type { TvPresence } from '../../../shared/bridge/sending'
import type { HostTvKey } from '../../../shared/tvKeys'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'

/** The TVs that have an artwork already, in any framing, by the host's keys. */
export type Presences = ReadonlyMap<HostTvKey, TvPresence>

export const nowhere: Presences = new Map()

/** A TV that doesn't answer the host holds up nobody for longer. */
const lookupLimitMs = 3000

/** Of a single artwork. What can't be found out counts as not there: then it is simply sent. */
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

/** To the host a saved TV is its address: the saved record has no other name that the host would use. */
export const presenceOn = (tv: WindowTv, presences: Presences): TvPresence | null =>
  presences.get(tv.ip) ?? null
