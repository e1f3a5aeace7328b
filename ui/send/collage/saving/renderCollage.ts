import type { Artwork } from '../../../../shared/artwork'
import { urlLargeEnoughForTv } from '../../../../shared/artwork/artworkReaders'
import type {
  CollageRenderOptions,
  CropData,
  CropPct,
  Orientation,
  Size,
} from '../../../../shared/bridge/pictures'
import {
  buildCollageRecipe,
  buildCollageVariantKey,
  getCollageTemplate,
  isPortableCollageRecipe,
  collagePhotoDownloadUrl,
} from '../../../../shared/collageLayouts'
import { hasCode } from '../../../../shared/errorCodes'
import { hostBridge } from '../../../bridge'
import { accountServerOrigin } from '../../../window/account/accountServer'
import { toUserMessage } from '../../../window/toUserMessage'
import { savePictureToTempFile } from '../../framing/savePictureToTempFile'
import { cropPctToCropData } from '../../framing/pictureRecipes'
import { deleteTempPictureOnceHidden } from '../../sending/deleteTempPictureOnceHidden'
import type { Collage } from '../state/collage'

/** A collage that `adaptCollageToOrientation` has adapted to the screen. */
export type AdaptedCollage = Pick<Collage, 'settings' | 'slots'>

/**
 * Returns the recipe from which the collage can be rendered again, and the collage's key. Equal collages have equal
 * keys.
 */
export function collageRecipeAndKey({ settings, slots }: AdaptedCollage, orientationMode: Orientation) {
  const recipe = buildCollageRecipe({ orientationMode, collageSettings: settings, cells: slots })
  return { recipe, variantKey: buildCollageVariantKey(recipe) }
}

/**
 * Renders a collage in the size of a TV's panel. Returns the path of the temp file, which the caller must delete, and
 * the collage's artwork record.
 */
export async function renderEditorCollage(
  collage: AdaptedCollage,
  orientationMode: Orientation,
  onStep: (step: string) => void,
): Promise<{ imagePath: string; artwork: Artwork }> {
  const { settings, slots } = collage
  const photos = new Set(slots.flatMap((slot) => slot?.image ?? []))
  const sources = new Map<Artwork, { imagePath: string; size?: Size }>()
  const cells: NonNullable<CollageRenderOptions['cells']> = []
  try {
    for (const slot of slots) {
      if (!slot) {
        cells.push(null)
        continue
      }
      const { image, cropPct } = slot
      let source = sources.get(image)
      if (!source) {
        onStep(`Preparing image ${sources.size + 1} of ${photos.size}...`)
        source = { imagePath: await prepareCollageSource(image) }
        sources.set(image, source)
      }
      const { imagePath } = source
      if (cropPct) source.size ??= await hostBridge.image.getDimensions(imagePath)
      cells.push({ imagePath, cropData: cropPct && source.size ? cropInPixels(cropPct, source.size) : null })
    }
    onStep('Rendering 4K collage...')
    const imagePath = await hostBridge.image.renderCollage(
      { orientationMode, collage: settings, cells },
      null,
    )
    const artwork = { ...createCollageArtwork(collage, orientationMode), localPath: imagePath }
    return { imagePath, artwork }
  } catch (error) {
    for (const { imagePath } of sources.values()) void deleteTempPictureOnceHidden(imagePath)
    throw error
  }
}

/**
 * Returns the path of a temp copy of a photo. The host deletes the copy after it has rendered the collage. Some
 * catalogue pictures are downloaded through the account server. The recipe keeps their original addresses, because that
 * server may have another address on another device.
 */
async function prepareCollageSource(photo: Artwork): Promise<string> {
  const { localPath } = photo
  try {
    const raw = collagePhotoDownloadUrl(urlLargeEnoughForTv(photo), accountServerOrigin())
    const original = await savePictureToTempFile({ ...photo, urls: { raw } })
    return localPath && photo.pictureArea
      ? await cropAndDeleteTempFile(original, photo.pictureArea)
      : original
  } catch (error) {
    const name = photo.title ? `“${photo.title}”` : 'A photo'
    const isGone = hasCode(error, 'ENOENT')
    const reason = isGone
      ? `${name} is no longer where it was.`
      : `${name} couldn't be downloaded. Try again.`
    throw new Error(isGone ? reason : toUserMessage(error, reason), { cause: error })
  }
}

/** Makes a cropped temp file, and deletes the given one. */
async function cropAndDeleteTempFile(tempFile: string, area: CropPct): Promise<string> {
  try {
    const size = await hostBridge.image.getDimensions(tempFile)
    return await hostBridge.image.crop(tempFile, cropPctToCropData(area, size))
  } catch (error) {
    void deleteTempPictureOnceHidden(tempFile)
    throw error
  }
}

const cropInPixels = ({ xPct, yPct, widthPct, heightPct }: CropPct, { width, height }: Size): CropData => ({
  x: Math.round(width * xPct),
  y: Math.round(height * yPct),
  width: Math.round(width * widthPct),
  height: Math.round(height * heightPct),
})

/** Makes the artwork record of a collage, without the path of a file. */
export function createCollageArtwork(collage: AdaptedCollage, orientationMode: Orientation): Artwork {
  const { templateId, span } = collage.settings
  const { recipe, variantKey } = collageRecipeAndKey(collage, orientationMode)
  const source = 'collage'
  return {
    id: `collage-${Date.now()}`,
    source,
    title: `${getCollageTemplate(templateId).name} ${span ? 'polyptych' : 'collage'}`,
    recipe,
    variantKey,
    trackAsDistinctVariant: true,
    processingMode: 'collage',
    // If all photos come from the web, other devices can render the collage too. They identify it by its key.
    ...(variantKey && isPortableCollageRecipe(recipe)
      ? { original: { source, id: variantKey }, originalRemoteEntry: { urls: {} } }
      : { original: null }),
  }
}
