import type { Artwork } from '../../shared/artwork'
import { catalogueIdsOf } from '../../shared/artworkReaders'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { buildArtworkVariantKey } from '../../shared/frameMatting'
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
  const payload = buildArtworkTrackingPayload(withVariantKey(artwork))
  const { variantKey, assetId, localPath, candidateKeys } = payload
  if (!variantKey || variantKey.startsWith('collage:')) return payload
  const ids = catalogueIdsOf(artwork)
  const picture = getRemoteImageUrl(artwork) ?? assetId ?? localPath
  const pictures = ids.length > 0 || !picture ? ids : [picture]
  if (pictures.length === 0) return payload
  const shared = `variant:${variantKey}`
  const own = pictures.map((picture) => `${shared}:${picture}`)
  return { ...payload, candidateKeys: candidateKeys.flatMap((key) => (key === shared ? own : key)) }
}

/** Whether only one framing of a picture is recorded under this key. */
export const isFramingKey = (key: string): boolean => key.startsWith('variant:')

/** What a scene sends again comes from the record of sent art, which keeps only the recipe. */
function withVariantKey(artwork: Artwork): Artwork {
  const { variantKey, recipe } = artwork
  if (variantKey || !recipe || isCollageRecipe(recipe)) return artwork
  return { ...artwork, variantKey: buildArtworkVariantKey(recipe), trackAsDistinctVariant: true }
}
