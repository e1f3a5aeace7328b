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

/** The picture operations behind the library. They delete the files that they are given once they have a result. */
export type PictureOperations = Pick<
  ImageProcessor,
  'downloadOriginal' | 'getImageDimensions' | 'cropImage' | 'resizeImage' | 'renderForFrame' | 'renderCollage'
>

export interface RemoteRender {
  /** A download or a copy: it is gone when the render is done. */
  downloadedPath: string
  artifactsDir: string
  recipe?: ArtworkRecipe | null
  /** Counts only where the recipe has none of its own. */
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
  /** The base address of the account server, whose proxy gets the pictures of some hosts. */
  accountServer: string
  deleteFileQuietly(path: string): Promise<void>
}

export const isCollageRow = (row: { recipe?: unknown } | null | undefined): boolean =>
  isCollageRecipe(row?.recipe)

/**
 * A catalogue picture for the panel, as its recipe says. Every device that has the recipe gets the same picture, so
 * these are the steps by which the crop dialog made the first one.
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

/** A collage from the catalogue pictures that its recipe names. A photo in several slots is downloaded once. */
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
