import type { Artwork } from '../../../../shared/artwork'
import {
  createDefaultMatSettings,
  getMatOpeningAspectRatio,
  adaptLinkedMatToOrientation,
} from '../../../../shared/frameMatting'
import type {
  ArtworkBackground,
  ArtworkRecipe,
  CropPct,
  MatSettings,
  Orientation,
  Size,
} from '../../../../shared/bridge/pictures'
import type { ImageAdjustment } from '../adjustment'
import { DEFAULT_FRAMING, FULL_CROP, inferShapeFromCrop, type CropShape, type Framing } from '../cropShapes'
import { editableRecipeOf } from '../pictureRecipes'

/** The user's choices so far in the crop dialog. Immutable: each change creates a new record. */
export interface CropChoices {
  shape: CropShape
  framing: Framing
  /** The crop for the shape "custom", or null. It is kept while another shape is chosen. */
  customPct: CropPct | null
  isDrawing: boolean
  /** The crop that the user is drawing. Null until the user begins to draw. */
  drawn: CropPct | null
  matSettings: MatSettings
  background: ArtworkBackground
}

export interface EditedPicture {
  image: Artwork
  orientationMode: Orientation
  initialAdjustment?: ImageAdjustment | null
}

const untouched = { framing: DEFAULT_FRAMING, customPct: null, isDrawing: false, drawn: null } as const

/**
 * Returns the choices with which the crop dialog opens a picture. They come from the first of these that exists:
 * `initialAdjustment`, the picture's earlier framing, and the choices for the previous picture. If none exists,
 * `needsSavedMat` is true, and the caller has to load the user's mat settings.
 */
export function initialCropChoices(
  { image, orientationMode, initialAdjustment }: EditedPicture,
  previous: CropChoices | null,
): { choices: CropChoices; needsSavedMat: boolean } {
  const defaultMat = createDefaultMatSettings(orientationMode)
  const fresh: CropChoices = { ...untouched, shape: 'fill', matSettings: defaultMat, background: 'black' }

  if (initialAdjustment) {
    const { shape, framing, customPct, matSettings, background } = initialAdjustment
    const choices = {
      shape: shape || 'fill',
      framing: framing || DEFAULT_FRAMING,
      customPct,
      isDrawing: false,
      drawn: null,
      matSettings: { ...defaultMat, ...matSettings },
      background: background || 'black',
    }
    return { choices, needsSavedMat: false }
  }
  const recipe = editableRecipeOf(image)
  if (recipe) {
    const matSettings = recipe.mat?.enabled
      ? matFromRecipe(recipe, orientationMode)
      : (previous?.matSettings ?? defaultMat)
    const enabled = Boolean(recipe.mat?.enabled)
    const background = recipe.background || 'black'
    return {
      choices: { ...fresh, matSettings: { ...matSettings, enabled }, background },
      needsSavedMat: false,
    }
  }
  if (previous && !image.pictureArea) {
    const shape = previous.shape === 'custom' ? 'fill' : previous.shape
    return { choices: { ...previous, ...untouched, shape }, needsSavedMat: false }
  }
  return { choices: fresh, needsSavedMat: true }
}

/** Adapts the choices to a TV with another orientation. */
export const adaptChoicesToOrientation = (
  choices: CropChoices,
  orientationMode: Orientation,
): CropChoices => ({
  ...choices,
  matSettings: adaptLinkedMatToOrientation(choices.matSettings, orientationMode),
})

/**
 * Restores the crop of a picture's earlier framing. The picture's size must be known. If that crop filled the screen,
 * the new crop fills the screen too, even if the orientation has changed since then.
 */
export function restoreEarlierCrop(
  choices: CropChoices,
  recipe: ArtworkRecipe,
  size: Size,
  orientationMode: Orientation,
): CropChoices {
  const madeFor = recipe.orientationMode || orientationMode
  const mat = recipe.mat?.enabled ? matFromRecipe(recipe, madeFor) : null
  const roomAspect = getMatOpeningAspectRatio(madeFor, mat)
  return { ...choices, ...inferShapeFromCrop(recipe.cropPct, { ...size, roomAspect }), isDrawing: false }
}

const matFromRecipe = ({ mat }: ArtworkRecipe, orientationMode: Orientation): MatSettings =>
  adaptLinkedMatToOrientation(
    { ...createDefaultMatSettings(orientationMode), ...mat, enabled: true },
    orientationMode,
  )

/**
 * Changes the shape, and resets the crop's zoom and position. Switches the mat off for "Fill", and on when the user
 * leaves "Fill". For "Custom", the user then draws a crop.
 */
export function chooseShapeAndSwitchMat(choices: CropChoices, shape: CropShape): CropChoices {
  const { matSettings } = choices
  if (shape === choices.shape && shape !== 'custom') {
    return shape === 'fill' ? { ...choices, matSettings: { ...matSettings, enabled: false } } : choices
  }
  const leavesFill = choices.shape === 'fill' && shape !== 'fill'
  return {
    ...choices,
    shape,
    framing: DEFAULT_FRAMING,
    isDrawing: shape === 'custom',
    drawn: null,
    matSettings: { ...matSettings, enabled: leavesFill || (matSettings.enabled && shape !== 'fill') },
  }
}

/** For the shape "Custom", this deletes the drawn crop, and the user draws a new one. */
export const resetCropKeepingShape = (choices: CropChoices): CropChoices =>
  choices.shape === 'custom'
    ? { ...choices, ...untouched, isDrawing: true }
    : { ...choices, framing: DEFAULT_FRAMING }

/**
 * Ends the drawing of a crop. Uses the crop that was just drawn, or else a crop that was drawn earlier, or else the
 * whole picture.
 */
export const acceptDrawnCrop = (choices: CropChoices): CropChoices =>
  choices.isDrawing
    ? {
        ...choices,
        customPct: choices.drawn ?? choices.customPct ?? FULL_CROP,
        isDrawing: false,
        drawn: null,
      }
    : choices
