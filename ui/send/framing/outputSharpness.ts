import { getContainedRect, getMatGeometry, getTargetDimensions } from '../../../shared/frameMatting'
import type { CropPct, MatSettings, Orientation, Size } from '../../../shared/bridge/pictures'

export interface OutputSharpness {
  level: 'sharp' | 'soft' | 'grainy'
  /** How many pixels of the screen one pixel of the photo fills, in each direction. */
  stretch: number
  cropWidth: number
  openingWidth: number
}

/**
 * The size of the art on the TV, in pixels of the screen. `aspectUnlessFilling` is null if the art fills the opening of
 * its mat, or the whole screen if it has no mat.
 */
export function artSizeOnPanel(
  orientationMode: Orientation,
  mat: Partial<MatSettings> | null,
  aspectUnlessFilling: number | null,
): Size {
  if (mat?.enabled) {
    const { width, height } = getMatGeometry(orientationMode, mat, aspectUnlessFilling).opening
    return { width, height }
  }
  const target = getTargetDimensions(orientationMode)
  if (!aspectUnlessFilling) return target
  const { width, height } = getContainedRect(aspectUnlessFilling, 1, target.width, target.height)
  return { width, height }
}

/** Estimates how sharp a crop of a photo will look on the TV. Null if the crop or a size is missing. */
export function estimateOutputSharpness(
  crop: CropPct | null | undefined,
  sourceWidth: number | null | undefined,
  sourceHeight: number | null | undefined,
  opening: Size | null | undefined,
): OutputSharpness | null {
  if (!crop || !sourceWidth || !sourceHeight || !opening?.width || !opening.height) return null
  const width = crop.widthPct * sourceWidth
  const height = crop.heightPct * sourceHeight
  if (!width || !height) return null
  const stretch = Math.max(opening.width / width, opening.height / height)
  return {
    level: stretch > 2.25 ? 'grainy' : stretch > 1.5 ? 'soft' : 'sharp',
    stretch,
    cropWidth: Math.round(width),
    openingWidth: Math.round(opening.width),
  }
}

/** The tooltip that explains why a photo will look blurred. */
export const blurredPhotoTooltip = ({ cropWidth, openingWidth }: OutputSharpness) =>
  `${cropWidth.toLocaleString()} px of the photo stretched across ${openingWidth.toLocaleString()} px on the TV`
