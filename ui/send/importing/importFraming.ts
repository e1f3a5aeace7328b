import { FULL_CROP, DEFAULT_FRAMING } from '../framing/cropShapes'
import type { ImageAdjustment } from '../framing/adjustment'
import { DEFAULT_MAT_SETTINGS, type CropPct, type MatSettings } from '../../../shared/frameMatting'

/** How all photos of an import are framed. */
export type ImportFit = 'fill' | 'mat' | 'blur' | 'black'

export const FIT_OPTIONS: ReadonlyArray<{ id: ImportFit; label: string; hint: string }> = [
  { id: 'fill', label: 'Fill screen', hint: 'Crops each photo to cover the screen' },
  { id: 'mat', label: 'Mat', hint: 'Keeps the whole photo, in a mat' },
  { id: 'blur', label: 'Blurred', hint: 'Keeps the whole photo, on a blur of itself' },
  { id: 'black', label: 'Black', hint: 'Keeps the whole photo, on black' },
]

export const DEFAULT_FIT: ImportFit = 'mat'

export const isFitOption = (value: unknown): value is ImportFit => FIT_OPTIONS.some(({ id }) => id === value)

/**
 * Returns the adjustment of a photo for one of the ways in which an import can frame all photos. Only "fill" uses
 * `coverCrop`. If it is null, the host chooses the crop. If it is missing, the photo isn't cropped.
 */
export function fitToAdjustment(
  fit: ImportFit,
  coverCrop: CropPct | null = FULL_CROP,
  matSettings: MatSettings = DEFAULT_MAT_SETTINGS,
): ImageAdjustment {
  if (fit === 'fill') {
    const { xPct, yPct, widthPct, heightPct } = coverCrop ?? FULL_CROP
    return {
      shape: 'fill',
      framing: { zoom: 1, cx: xPct + widthPct / 2, cy: yPct + heightPct / 2 },
      customPct: null,
      matSettings: { ...matSettings, enabled: false },
      background: null,
      cropPct: coverCrop,
    }
  }
  return {
    shape: 'whole',
    framing: DEFAULT_FRAMING,
    customPct: null,
    matSettings: { ...matSettings, enabled: fit === 'mat' },
    background: fit === 'mat' ? null : fit,
    cropPct: FULL_CROP,
  }
}

export interface ImportChoices {
  /** The adjustments that the user has made to single photos, by file path. */
  edits: Readonly<Record<string, ImageAdjustment>>
  fit: ImportFit
  /** The crops with which photos fill the screen, by file path. A crop is missing until the host has suggested it. */
  coverCrops: Readonly<Record<string, CropPct>>
  matSettings: MatSettings
}

/**
 * Returns how one photo of an import is framed: as the user has adjusted this photo, or else as chosen for the whole
 * import.
 */
export const stagedAdjustment = (
  photoPath: string,
  { edits, fit, coverCrops, matSettings }: ImportChoices,
): ImageAdjustment => edits[photoPath] ?? fitToAdjustment(fit, coverCrops[photoPath] ?? null, matSettings)
