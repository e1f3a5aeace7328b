import type { Artwork } from '../../shared/artwork'
import { largestUrlOf } from '../../shared/artworkReaders'
import {
  getCollageCellSourceUrl,
  isCollageRecipe,
  isPortableCollageRecipe,
  collagePhotoDownloadUrl,
  type CollageRecipe,
  type CollageRenderOptions,
} from '../../shared/collageLayouts'
import {
  computeCoverCropPct,
  getTargetDimensions,
  resolveCropPctToPixels,
  type ArtworkRecipe,
  type OrientationMode,
} from '../../shared/frameMatting'
import type { ImageProcessor } from './imageProcessor'

/**
 * The picture operations that the library uses. An operation that makes a new file from an existing one deletes the
 * existing one.
 */
export type PictureOperations = Pick<
  ImageProcessor,
  'downloadOriginal' | 'getImageDimensions' | 'cropImage' | 'resizeImage' | 'renderForFrame' | 'renderCollage'
>

export interface PanelFilesContext {
  pictures: PictureOperations
  /** The folder for intermediate files and for originals. */
  tempDir: string
  /** The base address of the account server. Pictures of some websites are downloaded through its proxy. */
  accountServer: string
  /** Returns a copy in `tempDir`. Throws if the photo no longer exists. */
  copyPhoto(localPath: string): Promise<string>
  deleteFileQuietly(path: string): Promise<void>
}

export interface PanelOptions {
  /** The panel's orientation if the artwork's recipe has none. */
  orientationMode?: OrientationMode
  /** The folder for the result; `tempDir` by default. */
  artifactsDir?: string
  /**
   * If the artwork has no recipe, the panel shows the middle of the picture, instead of the part that stands out most.
   */
  isCentred?: boolean
}

/**
 * Makes picture files from artworks: photos of this computer, catalogue pictures, and collages, which are only a
 * recipe. The caller deletes the files.
 */
export class PanelFiles {
  constructor(private readonly context: PanelFilesContext) {}

  /** Makes a file in the size of a TV's panel, by the artwork's recipe if it has one. */
  async makeForPanel(artwork: Artwork, options: PanelOptions = {}): Promise<string> {
    const { localPath, recipe } = artwork
    if (!localPath && isCollageRecipe(recipe)) return this.renderCollage(recipe, options.artifactsDir)
    return this.render(await this.fetchOriginal(artwork), isCollageRecipe(recipe) ? null : recipe, options)
  }

  /** Fills a TV's panel with the picture, without the crop or mat of its recipe. */
  async makeForPanelWithoutRecipe(artwork: Artwork, orientation?: OrientationMode | null): Promise<string> {
    return this.resizeOriginalToFillPanel(await this.fetchOriginal(artwork), orientation)
  }

  /** Resizes a file from `fetchOriginal` so that it fills a TV's panel. Deletes the original. */
  resizeOriginalToFillPanel(originalFile: string, orientation?: OrientationMode | null): Promise<string> {
    return this.render(originalFile, null, { orientationMode: orientation ?? undefined })
  }

  /** Returns a file with the whole picture at its original size. A collage is rendered in the size of a panel. */
  async fetchOriginal({ localPath, recipe, ...artwork }: Artwork): Promise<string> {
    const { pictures, tempDir, copyPhoto } = this.context
    if (localPath) return copyPhoto(localPath)
    if (isCollageRecipe(recipe)) return this.renderCollage(recipe)
    const url = largestUrlOf(artwork)
    if (!url) throw new Error('Missing remote image URL')
    return pictures.downloadOriginal(url, tempDir)
  }

  /**
   * Replaces the original with the picture for the panel. Every device with the same recipe must get the same picture,
   * so these are the same steps as in the crop dialog.
   */
  private async render(
    originalFile: string,
    recipe: ArtworkRecipe | null | undefined,
    { orientationMode, artifactsDir = this.context.tempDir, isCentred = false }: PanelOptions,
  ): Promise<string> {
    const { pictures, deleteFileQuietly } = this.context
    const orientation = recipe?.orientationMode ?? orientationMode
    const panel = getTargetDimensions(orientation)
    /** The file that has to be deleted if the next step fails. */
    let file = originalFile
    try {
      const { width, height } = await pictures.getImageDimensions(file)
      const middle = isCentred ? computeCoverCropPct(width, height, panel.width, panel.height) : null
      const cropData = resolveCropPctToPixels(recipe ? recipe.cropPct : middle, width, height)
      const mat = recipe?.mat?.enabled ? recipe.mat : null
      const background = mat ? null : recipe?.background
      if (mat || (cropData && background)) {
        const options = { orientationMode: orientation, cropData, mat: mat ?? { enabled: false }, background }
        return await pictures.renderForFrame(file, options, artifactsDir)
      }
      if (cropData) file = await pictures.cropImage(file, cropData, artifactsDir)
      return await pictures.resizeImage(file, panel, artifactsDir)
    } catch (error) {
      await deleteFileQuietly(file)
      throw error
    }
  }

  /** Makes a collage from the catalogue pictures in its recipe. A picture that is used several times is downloaded once. */
  private async renderCollage(recipe: CollageRecipe, artifactsDir = this.context.tempDir): Promise<string> {
    const { pictures, tempDir, accountServer, deleteFileQuietly } = this.context
    if (!isPortableCollageRecipe(recipe)) {
      throw new Error('This collage includes photos that only exist on the device that made it.')
    }
    const photos = new Map<string, string>()
    try {
      const cells: CollageRenderOptions['cells'] = []
      for (const cell of recipe.cells) {
        const url = collagePhotoDownloadUrl(getCollageCellSourceUrl(cell), accountServer)
        if (!cell || !url) {
          cells.push(null)
          continue
        }
        const imagePath = photos.get(url) ?? (await pictures.downloadOriginal(url, tempDir))
        photos.set(url, imagePath)
        const { width, height } = await pictures.getImageDimensions(imagePath)
        cells.push({ imagePath, cropData: resolveCropPctToPixels(cell.cropPct, width, height) })
      }
      const { orientationMode, collage } = recipe
      return await pictures.renderCollage({ orientationMode, collage, cells }, artifactsDir)
    } finally {
      await Promise.all([...photos.values()].map(deleteFileQuietly))
    }
  }
}
