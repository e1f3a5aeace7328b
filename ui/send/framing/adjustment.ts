import {
  buildArtworkRecipe,
  getMatOpeningAspectRatio,
  adaptLinkedMatToOrientation,
  validBackgroundOrNull,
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

interface EffectiveAdjustment {
  cropPct: CropPct
  matOn: boolean
  background: ArtworkBackground | null
  /** True if the picture has a mat or a shape other than "fill". Otherwise, it is cropped to fill the screen. */
  framed: boolean
}

/**
 * Leaves out choices that have no effect: a picture in a mat, for example, has no background. Previews and the final
 * file both use this function, so that they look the same.
 */
export function resolveAdjustment(adjustment: ImageAdjustment): EffectiveAdjustment {
  const matOn = Boolean(adjustment.matSettings?.enabled)
  const fills = adjustment.shape === 'fill'
  return {
    cropPct: adjustment.cropPct ?? FULL_CROP,
    matOn,
    background: matOn || fills ? null : validBackgroundOrNull(adjustment.background),
    framed: matOn || !fills,
  }
}

/**
 * Adapts an adjustment to a screen with another orientation. A crop that filled the old screen has the wrong aspect
 * ratio for the new one, so a new crop is made around the same centre. An adjustment without `orientationMode` keeps
 * its crop and mat.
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
