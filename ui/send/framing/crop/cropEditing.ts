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
 * `usesSavedMat` is true, and the caller has to load the user's mat settings.
 */
export function createEditing(
  { image, orientationMode, initialAdjustment }: EditedPicture,
  previous: CropChoices | null,
): { editing: CropChoices; usesSavedMat: boolean } {
  const defaultMat = createDefaultMatSettings(orientationMode)
  const fresh: CropChoices = { ...untouched, shape: 'fill', matSettings: defaultMat, background: 'black' }

  if (initialAdjustment) {
    const { shape, framing, customPct, matSettings, background } = initialAdjustment
    const editing = {
      shape: shape || 'fill',
      framing: framing || DEFAULT_FRAMING,
      customPct,
      isDrawing: false,
      drawn: null,
      matSettings: { ...defaultMat, ...matSettings },
      background: background || 'black',
    }
    return { editing, usesSavedMat: false }
  }
  const recipe = editableRecipeOf(image)
  if (recipe) {
    const matSettings = recipe.mat?.enabled
      ? matOf(recipe, orientationMode)
      : (previous?.matSettings ?? defaultMat)
    const enabled = Boolean(recipe.mat?.enabled)
    const background = recipe.background || 'black'
    return {
      editing: { ...fresh, matSettings: { ...matSettings, enabled }, background },
      usesSavedMat: false,
    }
  }
  // A photo whose file already contains a mat or a background gets no second mat.
  if (image.pictureArea) return { editing: fresh, usesSavedMat: false }
  if (previous) {
    const shape = previous.shape === 'custom' ? 'fill' : previous.shape
    return { editing: { ...previous, ...untouched, shape }, usesSavedMat: false }
  }
  return { editing: fresh, usesSavedMat: true }
}

/** Adapts the choices to a TV with another orientation. */
export const adaptEditingToOrientation = (
  editing: CropChoices,
  orientationMode: Orientation,
): CropChoices => ({
  ...editing,
  matSettings: adaptLinkedMatToOrientation(editing.matSettings, orientationMode),
})

/**
 * Restores the crop of a picture's earlier framing. The picture's size must be known. If that crop filled the screen,
 * the new crop fills the screen too, even if the orientation has changed since then.
 */
export function restoreEarlierCrop(
  editing: CropChoices,
  recipe: ArtworkRecipe,
  size: Size,
  orientationMode: Orientation,
): CropChoices {
  const madeFor = recipe.orientationMode || orientationMode
  const mat = recipe.mat?.enabled ? matOf(recipe, madeFor) : null
  const roomAspect = getMatOpeningAspectRatio(madeFor, mat)
  return { ...editing, ...inferShapeFromCrop(recipe.cropPct, { ...size, roomAspect }), isDrawing: false }
}

const matOf = ({ mat }: ArtworkRecipe, orientationMode: Orientation): MatSettings =>
  adaptLinkedMatToOrientation(
    { ...createDefaultMatSettings(orientationMode), ...mat, enabled: true },
    orientationMode,
  )

/** Changes the shape. Switches the mat off for "Fill", and on when the user leaves "Fill". */
export function chooseShape(editing: CropChoices, shape: CropShape): CropChoices {
  const { matSettings } = editing
  if (shape === editing.shape && shape !== 'custom') {
    return shape === 'fill' ? { ...editing, matSettings: { ...matSettings, enabled: false } } : editing
  }
  const leavesFill = editing.shape === 'fill' && shape !== 'fill'
  return {
    ...editing,
    shape,
    framing: DEFAULT_FRAMING,
    isDrawing: shape === 'custom',
    drawn: null,
    matSettings: { ...matSettings, enabled: leavesFill || (matSettings.enabled && shape !== 'fill') },
  }
}

export const resetCropKeepingShape = (editing: CropChoices): CropChoices =>
  editing.shape === 'custom'
    ? { ...editing, ...untouched, isDrawing: true }
    : { ...editing, framing: DEFAULT_FRAMING }

/**
 * Ends the drawing of a crop. Uses the crop that was just drawn, or else a crop that was drawn earlier, or else the
 * whole picture.
 */
export const acceptDrawnCrop = (editing: CropChoices): CropChoices =>
  editing.isDrawing
    ? {
        ...editing,
        customPct: editing.drawn ?? editing.customPct ?? FULL_CROP,
        isDrawing: false,
        drawn: null,
      }
    : editing
