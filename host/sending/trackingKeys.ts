import type { Artwork } from '../../shared/artwork'
import { catalogueIdsOf } from '../../shared/artworkReaders'
import {
  buildArtworkTrackingPayload,
  getRemoteImageUrl,
  type ArtworkTrackingPayload,
} from '../../shared/tvArtworkTrackingUtils'

/**
 * Under what an artwork is recorded and found again. Pictures that are cropped or matted alike have the same variant
 * key, so the record adds which picture it is. A collage's key names its pictures already.
 */
export function trackedAs(artwork: Artwork): ArtworkTrackingPayload {
  const payload = buildArtworkTrackingPayload(artwork)
  const { variantKey, assetId, localPath, candidateKeys } = payload
  if (!variantKey || variantKey.startsWith('collage:')) return payload
  const ids = catalogueIdsOf(artwork)
  const pictures = ids.length > 0 ? ids : [getRemoteImageUrl(artwork)].filter((url) => url !== null)
  if (pictures.length === 0 && !assetId && !localPath) return payload
  const shared = `variant:${variantKey}`
  const own = pictures.map((picture) => `${shared}:${picture}`)
  return { ...payload, candidateKeys: candidateKeys.flatMap((key) => (key === shared ? own : key)) }
}
