import type { Loose } from './mat'
import { clamp } from '../clamp'

/**
 * A crop as fractions (0..1) of the picture, after applying the rotation in its metadata (EXIF). The same crop fits
 * copies of the picture in any resolution.
 */
export interface CropPct {
  xPct: number
  yPct: number
  widthPct: number
  heightPct: number
}

/**
 * A crop in pixels, measured from the top left corner of the picture, after applying the rotation in its metadata
 * (EXIF). The numbers may have decimals.
 */
export interface CropData {
  x: number
  y: number
  width: number
  height: number
}

/**
 * The stored keys of framed pictures (`buildArtworkVariantKey`) depend on exactly this rounding, so `toFixed` must not
 * be replaced by another way of rounding.
 */
export const toFourDecimals = (value: number) => Number(value.toFixed(4))

/**
 * Rounds a crop to four decimals, and cuts it at the picture's edge. Null if nothing is left, or if the crop is
 * invalid. The crops of collages aren't rounded: `clampEachCropValue` is for them.
 */
export function normalizeCropPct(cropFractions: Loose<CropPct>): CropPct | null {
  if (!cropFractions) return null
  const given = [cropFractions.xPct, cropFractions.yPct, cropFractions.widthPct, cropFractions.heightPct].map(
    Number,
  )
  if (!given.every(Number.isFinite)) return null
  const x = clamp(given[0]!, 0, 1)
  const y = clamp(given[1]!, 0, 1)
  const width = Math.min(1 - x, Math.max(0, given[2]!))
  const height = Math.min(1 - y, Math.max(0, given[3]!))
  if (width <= 0 || height <= 0) return null
  return {
    xPct: toFourDecimals(x),
    yPct: toFourDecimals(y),
    widthPct: toFourDecimals(width),
    heightPct: toFourDecimals(height),
  }
}

/**
 * Returns the largest centred crop with the target's aspect ratio, as fractions from 0 to 1. A picture with almost this
 * aspect ratio isn't cropped. Recipes of pictures that Orvella frames automatically contain this crop, so every
 * computer must get the same result.
 */
export function computeCoverCropPct(
  sourceWidth: number,
  sourceHeight: number,
  targetWidth: number,
  targetHeight: number,
): CropPct | null {
  if (![sourceWidth, sourceHeight, targetWidth, targetHeight].every((side) => side > 0)) return null
  const sourceRatio = sourceWidth / sourceHeight
  const targetRatio = targetWidth / targetHeight
  if (Math.abs(sourceRatio - targetRatio) < 0.001) return { xPct: 0, yPct: 0, widthPct: 1, heightPct: 1 }
  if (sourceRatio > targetRatio) {
    const widthPct = targetRatio / sourceRatio
    return { xPct: (1 - widthPct) / 2, yPct: 0, widthPct, heightPct: 1 }
  }
  const heightPct = sourceRatio / targetRatio
  return { xPct: 0, yPct: (1 - heightPct) / 2, widthPct: 1, heightPct }
}

/** Converts a crop of a part of a picture to a crop of the whole picture. Without a crop, returns the whole part. */
export const cropWithin = (part: CropPct, crop: CropPct | null | undefined): CropPct =>
  crop
    ? {
        xPct: part.xPct + crop.xPct * part.widthPct,
        yPct: part.yPct + crop.yPct * part.heightPct,
        widthPct: crop.widthPct * part.widthPct,
        heightPct: crop.heightPct * part.heightPct,
      }
    : part

/**
 * Converts a crop to whole pixels. The result is at least one pixel wide and high, and lies inside the picture. Null if
 * the crop or the picture's size is invalid.
 */
export function resolveCropPctToPixels(
  cropFractions: Loose<CropPct>,
  width: number,
  height: number,
): CropData | null {
  const crop = normalizeCropPct(cropFractions)
  const w = Math.floor(width)
  const h = Math.floor(height)
  if (!crop || !(w > 0 && h > 0 && Number.isFinite(w) && Number.isFinite(h))) return null
  const x = clamp(Math.round(w * crop.xPct), 0, w - 1)
  const y = clamp(Math.round(h * crop.yPct), 0, h - 1)
  return {
    x,
    y,
    width: clamp(Math.round(w * crop.widthPct), 1, w - x),
    height: clamp(Math.round(h * crop.heightPct), 1, h - y),
  }
}
