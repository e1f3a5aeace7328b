import type { Artwork } from '../../../../shared/artwork'
import {
  createDefaultMatSettings,
  getMatOpeningAspectRatio,
  turnLinkedMat,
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
import { DEFAULT_FRAMING, FULL_CROP, inferShapeFromCrop, type CropShape, type Framing } from '../framing'
import { editableRecipeOf } from '../pictureRecipes'

/** What the user has chosen so far for the picture in the crop dialog. */
export interface Editing {
  shape: CropShape
  framing: Framing
  /** The drawn crop. It outlives other shapes. */
  customPct: CropPct | null
  isDrawing: boolean
  /** What the drawing shows by now; null until something was drawn. */
  drawn: CropPct | null
  matSettings: MatSettings
  background: ArtworkBackground
}

export interface Opened {
  image: Artwork
  orientationMode: Orientation
  initialAdjustment?: ImageAdjustment | null
}

const untouched = { framing: DEFAULT_FRAMING, customPct: null, isDrawing: false, drawn: null } as const

/**
 * Where editing begins: with the given choice, with how the picture was framed before, or as the picture before it in
 * a sequence. `usesSavedMat` tells that none of these says which mat to begin with.
 */
export function beginEditing(
  { image, orientationMode, initialAdjustment }: Opened,
  before: Editing | null,
): { editing: Editing; usesSavedMat: boolean } {
  const defaultMat = createDefaultMatSettings(orientationMode)
  const fresh: Editing = { ...untouched, shape: 'fill', matSettings: defaultMat, background: 'black' }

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
      : (before?.matSettings ?? defaultMat)
    const enabled = Boolean(recipe.mat?.enabled)
    const background = recipe.background || 'black'
    return {
      editing: { ...fresh, matSettings: { ...matSettings, enabled }, background },
      usesSavedMat: false,
    }
  }
  if (before) {
    const shape = before.shape === 'custom' ? 'fill' : before.shape
    return { editing: { ...before, ...untouched, shape }, usesSavedMat: false }
  }
  return { editing: fresh, usesSavedMat: true }
}

/** The same choices after the TV's orientation has changed. */
export const turnEditing = (editing: Editing, orientationMode: Orientation): Editing => ({
  ...editing,
  matSettings: turnLinkedMat(editing.matSettings, orientationMode),
})

/** The shape and place of the crop that a picture was framed with, once its size is known. */
export function restoreFraming(
  editing: Editing,
  recipe: ArtworkRecipe,
  size: Size,
  orientationMode: Orientation,
): Editing {
  const mat = recipe.mat?.enabled ? matOf(recipe, orientationMode) : null
  const roomAspect = getMatOpeningAspectRatio(orientationMode, mat)
  return { ...editing, ...inferShapeFromCrop(recipe.cropPct, { ...size, roomAspect }), isDrawing: false }
}

const matOf = ({ mat }: ArtworkRecipe, orientationMode: Orientation): MatSettings =>
  turnLinkedMat({ ...createDefaultMatSettings(orientationMode), ...mat, enabled: true }, orientationMode)

/** A crop that covers the screen needs no mat; any other looks best in one. */
export function chooseShape(editing: Editing, shape: CropShape): Editing {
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

export const resetEditing = (editing: Editing): Editing =>
  editing.shape === 'custom'
    ? { ...editing, ...untouched, isDrawing: true }
    : { ...editing, framing: DEFAULT_FRAMING }

/** Whatever is drawn becomes the crop; nothing drawn yet means the whole picture. */
export const endDrawing = (editing: Editing): Editing =>
  editing.isDrawing
    ? {
        ...editing,
        customPct: editing.drawn ?? editing.customPct ?? FULL_CROP,
        isDrawing: false,
        drawn: null,
      }
    : editing
