import type { Artwork } from '../../../shared/artwork'
import type { Size } from '../../../shared/bridge/pictures'
import { measurePicture } from '../../parts/measurePicture'
import { toDisplayImageUrl } from '../../window/imageUrls'
import { withoutTransportPrefix } from '../../window/toUserMessage'

/** The picture of a slot, also used to measure a photo. */
export const collageCellImageUrl = (image: Artwork | null | undefined): string | null =>
  toDisplayImageUrl(
    image?.urls?.regular ||
      image?.regular_url ||
      image?.urls?.full ||
      image?.full_url ||
      image?.localUrl ||
      image?.url ||
      image?.thumbnail ||
      image?.thumb_url ||
      image?.urls?.thumb,
  )

/** The small picture of the tray, and the one that is dragged. */
export const collageThumbUrl = (image: Artwork | null | undefined): string | null =>
  toDisplayImageUrl(
    image?.thumb_url || image?.urls?.thumb || image?.urls?.regular || image?.thumbnail || image?.localUrl,
  )

/** Tells pictures apart in the tray and the slots. */
export const collageImageKey = (image: Artwork, otherwise: string | number): string =>
  String(image.assetId || image.image_id || image.id || image.localPath || otherwise)

/** A picture's own size; null for one that can't be loaded. */
export async function measureImageSize(image: Artwork): Promise<Size | null> {
  const url = collageCellImageUrl(image)
  return url ? measurePicture(url) : null
}

export function collageRenderErrorMessage(error: unknown): string {
  const message = error instanceof Error ? withoutTransportPrefix(error.message) : ''
  return /no handler.*image\.renderCollage/i.test(message)
    ? 'Restart Orvella to load the collage renderer, then try again.'
    : message || 'Failed to render collage'
}
