import type { Artwork } from '../../../shared/artwork'
import { catalogueIdsOf } from '../../../shared/artworkReaders'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { buildArtworkVariantKey } from '../../../shared/frameMatting'
import {
  buildArtworkTrackingPayload,
  getRemoteImageUrl,
  type ArtworkTrackingPayload,
} from '../../../shared/artworkTrackingKeys'

/**
 * The keys under which an artwork is recorded. Different pictures with the same crop or mat have the same variant key,
 * so the picture's id, web address or path is added to it. The key of a collage already depends on its pictures.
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

/** True if the key stands for a picture with one particular crop or mat. */
export const isFramingKey = (key: string): boolean => key.startsWith('variant:')

/** Adds the variant key if only the recipe is known, which is the case when a scene sends a piece again. */
function withVariantKey(artwork: Artwork): Artwork {
  const { variantKey, recipe } = artwork
  if (variantKey || !recipe || isCollageRecipe(recipe)) return artwork
  return { ...artwork, variantKey: buildArtworkVariantKey(recipe), trackAsDistinctVariant: true }
}
