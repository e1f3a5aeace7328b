import { artworkKeysOf } from '../../../shared/artwork/artworkKeys'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import { isFirstOrSentLater } from './sentArtLookups'
import type { ArtworkOnTvs, SentArtState } from './sentArtState'

/** A key of earlier versions, which names a crop or mat, but not the picture. */
const KEY_WITHOUT_PICTURE = /^variant:((?:orvella|frame-mat):[\da-f]{8})$/

/**
 * Stores the framed pictures in the record of an earlier version under their current keys. Earlier versions had one key
 * for all pictures with the same crop or mat, and stored only the picture that was sent last. The other TVs under this
 * key may have other pictures, so only the TV that got the last one is stored under the picture's own keys.
 */
export function withCurrentFramingKeys(artworks: SentArtState['artworks']): SentArtState['artworks'] {
  const renamed: Record<string, ArtworkOnTvs> = { ...artworks }
  for (const [oldKey, record] of Object.entries(artworks)) {
    const variantKey = KEY_WITHOUT_PICTURE.exec(oldKey)?.[1]
    const [last] = Object.values(record.tvs).sort((one, other) => (isFirstOrSentLater(one, other) ? -1 : 1))
    if (!variantKey || !record.artwork || !last) continue
    const { [last.tvKey]: _last, ...others } = record.tvs
    if (Object.keys(others).length > 0) renamed[oldKey] = { ...record, tvs: others }
    else delete renamed[oldKey]

    const artwork = { ...artworkFromRecord(record.artwork), variantKey, trackAsDistinctVariant: true }
    for (const key of artworkKeysOf(artwork).keys) {
      const known = renamed[key]
      renamed[key] = { ...record, ...known, key, tvs: { [last.tvKey]: last, ...known?.tvs } }
    }
  }
  return renamed
}
