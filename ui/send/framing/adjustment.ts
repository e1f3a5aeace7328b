import {
  DEFAULT_MAT_SETTINGS,
  buildArtworkRecipe,
  getMatOpeningAspectRatio,
  toArtworkBackground,
  adaptLinkedMatToOrientation,
} from '../../../shared/frameMatting'
import type {
  ArtworkBackground,
  ArtworkRecipe,
  CropPct,
  MatSettings,
  Orientation,
  Size,
} from '../../../shared/bridge/pictures'
import { DEFAULT_FRAMING, FULL_CROP, cropPctForShape, type CropShape, type Framing } from './cropShapes'

/** The user's choices for framing a picture. Previews and the final file are made from these choices. */
export interface ImageAdjustment {
  shape: CropShape
  framing: Framing
  /** The crop for the shape "custom". Null for other shapes. */
  customPct: CropPct | null
  matSettings: MatSettings
  /** What is visible around a picture that has no mat and doesn't fill the screen. Can be null for other pictures. */
  background: ArtworkBackground | null
  /**
   * The part of the picture that is shown. Null for an imported photo that fills the screen, until the host has
   * suggested a crop. If the photo is sent before that, the host crops it when it makes the file.
   */
  cropPct: CropPct | null
  orientationMode?: Orientation
}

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

/** Returns the adjustment of a photo for one of the ways in which an import can frame all photos. */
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
  /** The crops with which photos fill the screen, by file path. */
  coverCrops: Readonly<Record<string, CropPct | null>>
  matSettings: MatSettings
}

/**
 * Returns how one photo of an import is framed: as the user has adjusted this photo, or else as chosen for the whole
 * import.
 */
export const stagedAdjustment = (
  photoPath: string,
  { edits, fit, coverCrops, matSettings }: ImportChoices,
): ImageAdjustment => edits[photoPath] ?? fitToAdjustment(fit, coverCrops[photoPath], matSettings)

/**
 * Adapts an adjustment to a screen with another orientation. A crop that filled the old screen has the wrong aspect
 * ratio for the new one, so a new crop is made around the same centre.
 */
export function adaptAdjustmentToOrientation(
  adjustment: ImageAdjustment,
  orientationMode: Orientation,
  { width, height }: Size,
): ImageAdjustment {
  const { shape, framing, orientationMode: madeFor = orientationMode } = adjustment
  if (madeFor === orientationMode) return { ...adjustment, orientationMode }
  const matSettings = adaptLinkedMatToOrientation(adjustment.matSettings, orientationMode)
  const turned = { ...adjustment, matSettings, orientationMode }
  if (shape !== 'fill' || !adjustment.cropPct) return turned
  const roomAspect = getMatOpeningAspectRatio(orientationMode, matSettings)
  const cropPct = cropPctForShape('fill', { width, height, roomAspect, framing })
  return { ...turned, cropPct: cropPct ?? FULL_CROP }
}

/**
 * True if the picture has no mat and fills the screen with the default crop. When such a picture is on a TV, Orvella
 * recognises it as the unframed artwork.
 */
export const isUnchangedFill = (adjustment: ImageAdjustment): boolean => {
  const { zoom, cx, cy } = adjustment.framing
  return (
    !resolveAdjustment(adjustment).framed &&
    zoom === DEFAULT_FRAMING.zoom &&
    cx === DEFAULT_FRAMING.cx &&
    cy === DEFAULT_FRAMING.cy
  )
}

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
    background: matOn || fills ? null : toArtworkBackground(adjustment.background),
    framed: matOn || !fills,
  }
}

export function recipeFromAdjustment(
  adjustment: ImageAdjustment | null | undefined,
  orientationMode: Orientation | undefined = adjustment?.orientationMode,
): ArtworkRecipe | null {
  if (!adjustment) return null
  const { cropPct, matOn, background, framed } = resolveAdjustment(adjustment)
  return buildArtworkRecipe({
    orientationMode,
    matSettings: matOn ? adjustment.matSettings : { enabled: false },
    cropSelection: cropPct,
    background: matOn || !framed ? null : (background ?? 'black'),
  })
}
