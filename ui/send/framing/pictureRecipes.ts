import {
  buildArtworkRecipe,
  buildArtworkVariantKey,
  pictureAreaInPanelFile,
} from '../../../shared/frameMatting'
import type { Artwork } from '../../../shared/artwork'
import type {
  ArtworkRecipe,
  CropData,
  CropPct,
  MatSettings,
  Orientation,
  Size,
} from '../../../shared/bridge/pictures'
import { hasOnlineOriginal } from '../../../shared/artwork/artworkReaders'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { FULL_CROP } from './cropShapes'

interface Framed {
  orientationMode?: Orientation
  matSettings?: Partial<MatSettings> | null
  cropSelection?: CropPct | null
  background?: string | null
}

/**
 * Returns a copy of the artwork with the recipe of its crop or mat, so that the framed picture can be rendered again.
 * The recipe also lets Orvella distinguish the framed picture on a TV from the unframed artwork. Without a crop and a
 * mat, returns the artwork unchanged, even if it has a recipe already.
 */
export function attachArtworkRecipe<A extends Artwork | null | undefined>(
  artwork: A,
  framed: Framed = {},
): A | Artwork {
  const recipe = buildArtworkRecipe(framed)
  const variantKey = buildArtworkVariantKey(recipe)
  if (!artwork || !recipe || !variantKey) return artwork
  const processingMode = recipe.mat?.enabled ? 'custom-mat' : 'crop'
  return { ...artwork, recipe, variantKey, trackAsDistinctVariant: true, processingMode }
}

/**
 * The part of a framed picture file that shows the picture itself, without the mat or background. Null if the picture
 * fills the file, or if the picture's size is unknown.
 */
export function pictureAreaInFramedFile({ recipe, width, height }: Artwork): CropPct | null {
  return recipe && !isCollageRecipe(recipe) && width && height
    ? pictureAreaInPanelFile(recipe, { width, height })
    : null
}

/**
 * Returns the area of the original that the picture's file covers. This is the whole original, except for a library
 * file, which covers only the crop in its recipe. If that file also has a mat, the area includes the mat, so it can be
 * larger than the original.
 */
export function fileAsPartOfOriginal({ localPath, recipe, pictureArea, ...image }: Artwork): CropPct {
  if (!localPath || !recipe || isCollageRecipe(recipe) || !hasOnlineOriginal(image)) return FULL_CROP
  const shown = recipe.cropPct ?? FULL_CROP
  const area = pictureArea ?? FULL_CROP
  const widthPct = shown.widthPct / area.widthPct
  const heightPct = shown.heightPct / area.heightPct
  return {
    xPct: shown.xPct - area.xPct * widthPct,
    yPct: shown.yPct - area.yPct * heightPct,
    widthPct,
    heightPct,
  }
}

/**
 * The recipe with the earlier crop or mat of a catalogue picture. Null if there is no such recipe, or if the crop
 * dialog can't edit it.
 */
export function editableRecipeOf(artwork: Artwork | null | undefined): ArtworkRecipe | null {
  const recipe = artwork?.recipe
  if (!recipe || artwork.localPath || isCollageRecipe(recipe)) return null
  return recipe.cropPct || recipe.mat?.enabled ? recipe : null
}

/**
 * Removes the earlier crop and mat from the record of a catalogue picture. Call this if the picture is sent without
 * that crop and mat, so that Orvella doesn't record the picture on the TV as the framed version.
 */
export function withoutEditableRecipe(artwork: Artwork): Artwork {
  if (!editableRecipeOf(artwork)) return artwork
  const {
    recipe: _,
    variantKey: _key,
    trackAsDistinctVariant: _own,
    processingMode: _mode,
    ...plain
  } = artwork
  return plain
}

/** Converts a crop in fractions of the picture to whole pixels. */
export function cropPctToCropData(crop: CropPct, { width, height }: Size): CropData {
  const x = Math.max(0, Math.floor(width * crop.xPct))
  const y = Math.max(0, Math.floor(height * crop.yPct))
  return {
    x,
    y,
    width: Math.max(1, Math.min(width - x, Math.round(width * crop.widthPct))),
    height: Math.max(1, Math.min(height - y, Math.round(height * crop.heightPct))),
  }
}
