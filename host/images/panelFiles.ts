import type { Artwork } from '../../shared/artwork'
import { largestNonThumbnailUrlOf } from '../../shared/artwork/artworkReaders'
import {
  adaptCollageToOrientation,
  getCollageCellSourceUrl,
  getCollageTemplate,
  isCollageRecipe,
  isPortableCollageRecipe,
  normalizeCollageSettings,
  collagePhotoDownloadUrl,
  type CollageRecipe,
  type CollageRenderOptions,
} from '../../shared/collageLayouts'
import { artworkFromRecord } from '../../shared/artwork/artworkRecords'
import type { FramedFile } from '../../shared/bridge/pictures'
import {
  computeCoverCropPct,
  cropWithin,
  getTargetDimensions,
  resolveCropPctToPixels,
  type ArtworkRecipe,
  type CropPct,
  type OrientationMode,
} from '../../shared/frameMatting'
import type { AppSettingsService } from '../storage/appSettingsService'
import type { ImageProcessor } from './imageProcessor'

/** The picture operations that the library and `PanelFiles` use. */
export type PictureOperations = Pick<
  ImageProcessor,
  | 'downloadOriginal'
  | 'getUprightDimensions'
  | 'cropAndDeleteSource'
  | 'resizeToFillAndDeleteSource'
  | 'renderForPanelAndDeleteSource'
  | 'renderCollageAndDeleteSources'
>

/** The fields from which a picture's file can be made. */
export type PictureSource = Pick<Artwork, 'localPath' | 'recipe' | 'urls' | 'pictureArea'>

export interface PanelFilesContext {
  pictures: PictureOperations
  /** The folder for downloaded and copied originals. */
  tempDir: string
  /** The base address of the account server. Pictures of some websites are downloaded through its proxy. */
  accountServer: string
  /** Copies a photo into `tempDir`, and returns the copy's path. Throws if the photo no longer exists. */
  copyPhoto(localPath: string): Promise<string>
  deleteFileQuietly(path: string): Promise<void>
  settings: Pick<AppSettingsService, 'usualOrientation'>
}

export interface PanelOptions {
  /**
   * The panel's orientation; by default, the one in the settings. Ignored if the artwork's recipe contains an
   * orientation.
   */
  orientationMode?: OrientationMode
  /** The folder for the result; `tempDir` by default. */
  artifactsDir?: string
  /** How a picture without a recipe is cropped: true keeps the middle, false keeps the part that stands out most. */
  isCentred?: boolean
  /**
   * The part of the file that shows the picture itself, if the file was framed for another panel. The rest of the file
   * is left out, so that no parts of its mat are visible. Ignored if the artwork has a recipe.
   */
  pictureArea?: CropPct | null
}

interface CollageOptions extends Pick<PanelOptions, 'orientationMode' | 'artifactsDir'> {
  /**
   * Set this only for a collage that was made on this computer. A recipe from elsewhere may contain paths of another
   * computer.
   */
  mayUseLocalPhotos?: boolean
}

/**
 * Makes picture files from artworks. An artwork can be a photo on this computer, a catalogue picture, or a collage that
 * only exists as a recipe. The caller deletes the new files.
 */
export class PanelFiles {
  constructor(private readonly context: PanelFilesContext) {}

  /**
   * Makes a file in the size of a TV's panel. If the artwork has a recipe, the picture is framed as the recipe says.
   * Leave out the recipe if the file at `localPath` was already framed with it.
   */
  async makeForPanel(artwork: PictureSource, options: PanelOptions = {}): Promise<string> {
    const { localPath, recipe } = artwork
    if (!localPath && isCollageRecipe(recipe))
      return this.renderCollage(recipe, { artifactsDir: options.artifactsDir })
    const source = await this.copyOrDownloadPicture(artwork)
    const { path } = await this.frameAndAlwaysDeleteSource(
      source,
      isCollageRecipe(recipe) ? null : recipe,
      options,
    )
    return path
  }

  /**
   * Returns the path of a file with the picture as it is stored or offered on the web, not resized. A file of the
   * library keeps its crop and mat. A collage is rendered in the size of a panel.
   */
  async copyOrDownloadPicture({ localPath, recipe, ...artwork }: PictureSource): Promise<string> {
    const { pictures, tempDir, copyPhoto } = this.context
    if (localPath) return copyPhoto(localPath)
    if (isCollageRecipe(recipe)) return this.renderCollage(recipe)
    const url = largestNonThumbnailUrlOf(artwork)
    if (!url) throw new Error('Missing remote image URL')
    return pictures.downloadOriginal(url, tempDir)
  }

  /**
   * Makes a file in the size of a TV's panel, framed as the recipe says. All panel files are framed here, so every
   * device gets the same picture from the same recipe. Deletes the source file, also if this fails.
   */
  async frameAndAlwaysDeleteSource(
    sourceFile: string,
    recipe: ArtworkRecipe | null | undefined,
    { orientationMode, artifactsDir = this.context.tempDir, isCentred = false, pictureArea }: PanelOptions,
  ): Promise<FramedFile> {
    const { pictures, deleteFileQuietly } = this.context
    const orientation = recipe?.orientationMode ?? orientationMode ?? this.context.settings.usualOrientation()
    const panel = getTargetDimensions(orientation)
    /** The file that has to be deleted if the next step fails. */
    let file = sourceFile
    try {
      const { width, height } = await pictures.getUprightDimensions(file)
      const middle = isCentred ? computeCoverCropPct(width, height, panel.width, panel.height) : null
      const cropPct = (recipe ? recipe.cropPct : (pictureArea ?? middle)) ?? null
      const cropData = resolveCropPctToPixels(cropPct, width, height)
      const mat = recipe?.mat?.enabled ? recipe.mat : null
      const background = mat ? null : recipe?.background
      if (mat || (cropData && background)) {
        const options = { orientationMode: orientation, cropData, mat: mat ?? { enabled: false }, background }
        return { path: await pictures.renderForPanelAndDeleteSource(file, options, artifactsDir), cropPct }
      }
      // A picture that has the panel's shape isn't cropped first, because that would encode it twice.
      const cuts = cropData && (recipe || cropData.width < 0.999 * width || cropData.height < 0.999 * height)
      if (cuts) file = await pictures.cropAndDeleteSource(file, cropData, artifactsDir)
      return { path: await pictures.resizeToFillAndDeleteSource(file, panel, artifactsDir), cropPct }
    } catch (error) {
      await deleteFileQuietly(file)
      throw error
    }
  }

  /**
   * Renders a collage from the photos in its recipe, by default in the orientation in which it was made. A photo that is
   * in several slots is fetched only once.
   */
  async renderCollage(
    recipe: CollageRecipe,
    {
      orientationMode = recipe.orientationMode,
      artifactsDir = this.context.tempDir,
      mayUseLocalPhotos = false,
    }: CollageOptions = {},
  ): Promise<string> {
    const { pictures, deleteFileQuietly } = this.context
    if (!mayUseLocalPhotos && !isPortableCollageRecipe(recipe)) {
      throw new Error('This collage includes photos that only exist on the device that made it.')
    }
    const { settings: collage, slots } =
      orientationMode === recipe.orientationMode
        ? { settings: recipe.collage, slots: recipe.cells }
        : adaptCollageToOrientation(
            { settings: normalizeCollageSettings(recipe.collage), slots: recipe.cells },
            orientationMode,
          )
    const photos = new Map<string, string>()
    try {
      const cells: CollageRenderOptions['cells'] = []
      // The recipe of a community collage may list more photos than its template has slots.
      const { length } = getCollageTemplate(collage?.templateId, orientationMode).cells
      for (const cell of slots.slice(0, length)) {
        const { localPath, pictureArea } = artworkFromRecord((mayUseLocalPhotos && cell?.image) || {})
        const address = localPath || getCollageCellSourceUrl(cell)
        if (!cell) {
          cells.push(null)
          continue
        }
        if (!address) throw new Error('A photo of this collage has neither a file nor an address.')
        const imagePath = photos.get(address) ?? (await this.fetchCollagePhoto(address, Boolean(localPath)))
        photos.set(address, imagePath)
        const { width, height } = await pictures.getUprightDimensions(imagePath)
        const cropPct = pictureArea ? cropWithin(pictureArea, cell.cropPct) : cell.cropPct
        cells.push({ imagePath, cropData: resolveCropPctToPixels(cropPct, width, height) })
      }
      return await pictures.renderCollageAndDeleteSources({ orientationMode, collage, cells }, artifactsDir)
    } finally {
      await Promise.all([...photos.values()].map(deleteFileQuietly))
    }
  }

  private fetchCollagePhoto(address: string, isLocal: boolean): Promise<string> {
    const { pictures, tempDir, accountServer, copyPhoto } = this.context
    if (isLocal) return copyPhoto(address)
    return pictures.downloadOriginal(collagePhotoDownloadUrl(address, accountServer)!, tempDir)
  }
}
