import type { CropPct, Loose, Size } from '../frameMatting'
import { clamp } from '../clamp'

/**
 * Limits each value of a collage's crop to 0..1. Null if the crop is invalid. The stored keys of collages depend on the
 * exact values. So this function doesn't round the values or cut the crop at the photo's edge, unlike
 * `normalizeCropPct`.
 */
export function clampEachCropValue(cropFractions: Loose<CropPct>): CropPct | null {
  if (!cropFractions) return null
  const given = [cropFractions.xPct, cropFractions.yPct, cropFractions.widthPct, cropFractions.heightPct].map(
    Number,
  )
  const [xPct, yPct, widthPct, heightPct] = given.map((value) => clamp(value, 0, 1)) as [
    number,
    number,
    number,
    number,
  ]
  if (!given.every(Number.isFinite) || widthPct === 0 || heightPct === 0) return null
  return { xPct, yPct, widthPct, heightPct }
}

/**
 * The largest centred crop with this aspect ratio, for a collage. Null if a size or the aspect ratio isn't positive.
 * For single pictures, use `computeCoverCropPct`: stored recipes depend on its slightly different results.
 */
export function getCoverCropPct(imageSize: Size, aspectRatio: number): CropPct | null {
  const { width, height } = imageSize
  if (!(width > 0 && height > 0 && aspectRatio > 0)) return null
  const cropWidth = Math.min(width, height * aspectRatio)
  const cropHeight = cropWidth / aspectRatio
  return {
    xPct: (width - cropWidth) / 2 / width,
    yPct: (height - cropHeight) / 2 / height,
    widthPct: cropWidth / width,
    heightPct: cropHeight / height,
  }
}

/**
 * Adapts a crop to a slot with another aspect ratio. The new crop has the same centre and width as the old crop, as far
 * as the photo is large enough. If the photo's size is unknown, returns the crop unchanged. Null if the crop is
 * invalid.
 */
export function adaptCropPctToAspect(
  cropFractions: Loose<CropPct>,
  imageSize: Size | null | undefined,
  aspectRatio: number,
): CropPct | null {
  const crop = clampEachCropValue(cropFractions)
  const { width: imageWidth, height: imageHeight } = imageSize ?? { width: 0, height: 0 }
  if (!crop || !(imageWidth > 0 && imageHeight > 0 && aspectRatio > 0)) return crop

  let width = crop.widthPct * imageWidth
  if (Math.abs(width / (crop.heightPct * imageHeight) - aspectRatio) < 0.001) return crop
  let height = width / aspectRatio
  if (height > imageHeight) {
    height = imageHeight
    width = height * aspectRatio
  }
  if (width > imageWidth) {
    width = imageWidth
    height = width / aspectRatio
  }
  const centreX = (crop.xPct + crop.widthPct / 2) * imageWidth
  const centreY = (crop.yPct + crop.heightPct / 2) * imageHeight
  return {
    xPct: clamp(centreX - width / 2, 0, imageWidth - width) / imageWidth,
    yPct: clamp(centreY - height / 2, 0, imageHeight - height) / imageHeight,
    widthPct: width / imageWidth,
    heightPct: height / imageHeight,
  }
}
