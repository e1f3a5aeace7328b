import { codedError } from '../../../shared/errorCodes'

/** The longest edge that a picture may have. Opening a larger picture could take minutes or fill the memory. */
const MAX_IMAGE_EDGE_PX = 10_000
export const MAX_INPUT_PIXELS = MAX_IMAGE_EDGE_PX ** 2

const longestEdge = MAX_IMAGE_EDGE_PX.toLocaleString('en')
export const IMAGE_TOO_LARGE_MESSAGE = `This image is too large to open. Orvella supports images up to ${longestEdge} × ${longestEdge} pixels.`

const imageTooLarge = (cause: unknown) => codedError('IMAGE_TOO_LARGE', IMAGE_TOO_LARGE_MESSAGE, { cause })

/**
 * Throws if a picture is too large to open. Call this with the picture's header before you decode the picture, because
 * sharp limits only the number of pixels, and not the length of an edge.
 */
export function assertImageWithinLimits<T extends { width?: number; height?: number }>(metadata: T): T {
  const width = Number(metadata.width) || 0
  const height = Number(metadata.height) || 0
  if (Math.max(width, height) > MAX_IMAGE_EDGE_PX || width * height > MAX_INPUT_PIXELS) {
    throw imageTooLarge(new Error(`Input image ${width}x${height} exceeds pixel limit`))
  }
  return metadata
}

/** Replaces sharp's error about too many pixels with one that users understand. Returns other errors unchanged. */
export function replacePixelLimitError(error: unknown): unknown {
  return error instanceof Error && /exceeds pixel limit/i.test(error.message) ? imageTooLarge(error) : error
}
