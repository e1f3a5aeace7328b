import { validBackgroundOrNull, type ArtworkBackground, type CropPct } from '../../../shared/frameMatting'
import type { ImageAdjustment } from './adjustment'
import { FULL_CROP } from './cropShapes'

interface ResolvedAdjustment {
  cropPct: CropPct
  matOn: boolean
  background: ArtworkBackground | null
  /** True if the picture has a mat or a shape other than "fill". Otherwise, it is cropped to fill the screen. */
  framed: boolean
}

/**
 * Returns those choices of an adjustment that apply. For example, a picture in a mat has no background. Previews and
 * renders of an adjustment both use this function, so that they look the same.
 */
export function resolveAdjustment(adjustment: ImageAdjustment): ResolvedAdjustment {
  const matOn = Boolean(adjustment.matSettings?.enabled)
  const fills = adjustment.shape === 'fill'
  return {
    cropPct: adjustment.cropPct ?? FULL_CROP,
    matOn,
    background: matOn || fills ? null : validBackgroundOrNull(adjustment.background),
    framed: matOn || !fills,
  }
}
