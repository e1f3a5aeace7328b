import type { Artwork } from '../../../shared/artwork'
import type { Size } from '../../../shared/bridge/pictures'

/** The different fields in which sources send a picture's size. */
type Sized = Artwork & {
  image_width?: unknown
  image_height?: unknown
  originalWidth?: unknown
  originalHeight?: unknown
  original_width?: unknown
  original_height?: unknown
  metadata?: { width?: unknown; height?: unknown } | null
}

/**
 * The picture's size in pixels from its record, or null. With it, the tile has the right shape before the picture
 * loads.
 */
export function pictureSizeOf(image: Artwork): Size | null {
  const sized: Sized = image
  const width = Number(
    sized.width || sized.image_width || sized.originalWidth || sized.original_width || sized.metadata?.width,
  )
  const height = Number(
    sized.height ||
      sized.image_height ||
      sized.originalHeight ||
      sized.original_height ||
      sized.metadata?.height,
  )
  return width > 0 && height > 0 && width < Infinity && height < Infinity ? { width, height } : null
}
