import { buildArtworkRecipe, buildArtworkVariantKey } from '../../../shared/frameMatting'
import type { Artwork } from '../../../shared/artwork'
import type {
  ArtworkRecipe,
  CropData,
  CropPct,
  MatSettings,
  Orientation,
  Size,
} from '../../../shared/bridge/pictures'
import { isCollageRecipe } from '../../../shared/collageLayouts'

interface Framed {
  orientationMode?: Orientation
  matSettings?: Partial<MatSettings> | null
  cropSelection?: CropPct | null
  background?: string | null
}

/** The artwork as this render shows it: tracked by itself, and possible to make again from its source. */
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

/** How a catalogue picture was framed before, if the crop dialog can take that up again. */
export function editableRecipeOf(artwork: Artwork | null | undefined): ArtworkRecipe | null {
  const recipe = artwork?.recipe
  if (!recipe || artwork.isLocal || isCollageRecipe(recipe)) return null
  return recipe.cropPct || recipe.mat?.enabled ? recipe : null
}

/**
 * The record of a picture that goes plain, cut to the screen alone. A frame that a catalogue picture had before isn't in
 * this file, and nobody may take it for that one.
 */
export function asPlainPicture(artwork: Artwork): Artwork {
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

/** The renderer needs no `linked`. */
export const matForRender = ({ linked: _, ...mat }: MatSettings): Omit<MatSettings, 'linked'> => mat
