import {
  getCollageCellSourceUrl,
  isCollageRecipe,
  isPortableCollageRecipe,
  toProxiedImageUrl,
} from '../../shared/collageLayouts'
import type { CollageRecipe, CollageRenderOptions } from '../../shared/collageLayouts'
import { getTargetDimensions, resolveCropPctToPixels } from '../../shared/frameMatting'
import type { ArtworkRecipe, OrientationMode, Size } from '../../shared/frameMatting'
import type { ImageProcessor } from '../images/imageProcessor'

/** The picture operations that the library uses. Those that make a new file from another one delete the other one. */
export type PictureOperations = Pick<
  ImageProcessor,
  'downloadOriginal' | 'getImageDimensions' | 'cropImage' | 'resizeImage' | 'renderForFrame' | 'renderCollage'
>

export interface RemoteRender {
  /** Must be a download or a copy, because rendering deletes it. */
  downloadedPath: string
  artifactsDir: string
  recipe?: ArtworkRecipe | null
  /** Only used if the recipe has no orientation. */
  orientationMode?: OrientationMode
  imageProcessor: PictureOperations
}

export interface CollageRender {
  recipe: CollageRecipe
  tempDir: string
  artifactsDir: string
  imageProcessor: PictureOperations
}

export interface RenderHelp {
  /** The base address of the account server. Pictures of some websites are downloaded through its proxy. */
  accountServer: string
  deleteFileQuietly(path: string): Promise<void>
}

export const isCollageRow = (row: { recipe?: unknown } | null | undefined): boolean =>
  isCollageRecipe(row?.recipe)

/**
 * Renders a picture for a TV's panel by its recipe. Every device with the same recipe must get the same picture, so
 * these are the same steps as in the crop dialog.
 */
export async function renderRemoteArtifact(
  { downloadedPath, artifactsDir, recipe, orientationMode, imageProcessor }: RemoteRender,
  { deleteFileQuietly }: Pick<RenderHelp, 'deleteFileQuietly'>,
): Promise<string> {
  const orientation = recipe?.orientationMode ?? orientationMode
  const crop =
    recipe?.cropPct && toPixels(recipe.cropPct, await imageProcessor.getImageDimensions(downloadedPath))
  const mat = recipe?.mat?.enabled ? recipe.mat : null

  if (mat || (crop && recipe?.background)) {
    return imageProcessor.renderForFrame(
      downloadedPath,
      {
        orientationMode: orientation,
        cropData: crop,
        mat: mat ?? { enabled: false },
        background: mat ? null : recipe?.background,
      },
      artifactsDir,
    )
  }
  const target = getTargetDimensions(orientation)
  if (!crop) return imageProcessor.resizeImage(downloadedPath, target, artifactsDir)
  const cutOut = await imageProcessor.cropImage(downloadedPath, crop, artifactsDir)
  try {
    return await imageProcessor.resizeImage(cutOut, target, artifactsDir)
  } catch (error) {
    await deleteFileQuietly(cutOut)
    throw error
  }
}

/**
 * Makes a collage from the catalogue pictures in its recipe. A picture that is used several times is downloaded once.
 */
export async function renderCollageFromRecipe(
  { recipe, tempDir, artifactsDir, imageProcessor }: CollageRender,
  { accountServer, deleteFileQuietly }: RenderHelp,
): Promise<string> {
  if (!isPortableCollageRecipe(recipe)) {
    throw new Error('This collage includes photos that only exist on the device that made it.')
  }
  const photos = new Map<string, string>()
  try {
    const cells: CollageRenderOptions['cells'] = []
    for (const cell of recipe.cells) {
      const url = toProxiedImageUrl(getCollageCellSourceUrl(cell), accountServer)
      if (!cell || !url) {
        cells.push(null)
        continue
      }
      const imagePath = photos.get(url) ?? (await imageProcessor.downloadOriginal(url, tempDir))
      photos.set(url, imagePath)
      const cropData =
        cell.cropPct && toPixels(cell.cropPct, await imageProcessor.getImageDimensions(imagePath))
      cells.push({ imagePath, cropData })
    }
    const { orientationMode, collage } = recipe
    return await imageProcessor.renderCollage({ orientationMode, collage, cells }, artifactsDir)
  } finally {
    await Promise.all([...photos.values()].map(deleteFileQuietly))
  }
}

const toPixels = (cropPct: ArtworkRecipe['cropPct'], { width, height }: Size) =>
  resolveCropPctToPixels(cropPct, width, height)
