import type { Artwork } from '../../../shared/artwork'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { getTargetDimensions } from '../../../shared/frameMatting'
import type { MatSettings, Orientation } from '../../../shared/bridge/pictures'
import { isUnchangedFill, resolveAdjustment, type ImageAdjustment } from './adjustment'
import { readInitialMat } from './mat/readInitialMat'
import { attachArtworkRecipe, matForRender } from './pictureRecipes'
import {
  autoCropAndResize,
  cropToScreen,
  fetchToTempFile,
  renderInFrame,
  resizeToScreen,
} from './renderSteps'
import { createEditing } from './crop/cropEditing'

export interface Rendered {
  /** The path of a temp file in the size of the TV's panel. */
  filePath: string
  /** The artwork's record, with the recipe from which this file can be rendered again. */
  artwork: Artwork
  /**
   * The mat that was drawn around the picture in this file. Null if there is none. A collage's own mat doesn't count,
   * because it is a part of the collage.
   */
  mat: MatSettings | null
}

/** Renders a picture for a TV's panel, framed as the user has chosen. */
export async function renderAdjusted(
  image: Artwork,
  adjustment: ImageAdjustment,
  orientationMode: Orientation,
): Promise<Rendered> {
  const { cropPct, matOn, background, framed } = resolveAdjustment(adjustment)
  const { matSettings } = adjustment
  const original = await fetchToTempFile(image)
  const filePath = framed
    ? await renderInFrame(original, cropPct, { orientationMode, mat: matForRender(matSettings), background })
    : await cropToScreen(original, cropPct, getTargetDimensions(orientationMode))

  const mat = matOn ? matSettings : null
  const artwork = attachArtworkRecipe(image, {
    orientationMode,
    matSettings: mat,
    cropSelection: cropPct,
    background,
  })
  const hasDefaultFraming = !image.isLocal && isUnchangedFill(adjustment)
  return { filePath, mat, artwork: hasDefaultFraming ? withDefaultFraming(artwork) : artwork }
}

/**
 * Renders a picture for a TV's panel if the user hasn't chosen how to frame it. A catalogue picture that was framed
 * earlier gets the same mat again, or none if it had none. Any other picture gets the user's default mat. Without a
 * mat, the middle of the picture is cropped to fill the screen.
 */
export async function renderAutomatically(image: Artwork, orientationMode: Orientation): Promise<Rendered> {
  const { editing, usesSavedMat } = createEditing({ image, orientationMode }, null)
  const matSettings = usesSavedMat ? await readInitialMat(orientationMode) : editing.matSettings
  const original = await fetchToTempFile(image)
  if (isCollageRecipe(image.recipe)) {
    // A collage already contains its mat, so it is only resized.
    const filePath = await resizeToScreen(original, getTargetDimensions(orientationMode))
    return { filePath, mat: null, artwork: image }
  }
  if (matSettings.enabled) {
    const filePath = await renderInFrame(original, null, { orientationMode, mat: matForRender(matSettings) })
    return {
      filePath,
      mat: matSettings,
      artwork: attachArtworkRecipe(image, { orientationMode, matSettings }),
    }
  }
  const { imagePath, cropPct } = await autoCropAndResize(original, getTargetDimensions(orientationMode))
  const artwork = attachArtworkRecipe(image, { orientationMode, cropSelection: cropPct })
  return { filePath: imagePath, mat: null, artwork: withDefaultFraming(artwork) }
}

const withDefaultFraming = (artwork: Artwork): Artwork =>
  artwork.recipe ? { ...artwork, defaultFraming: true } : artwork
