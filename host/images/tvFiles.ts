import type { Artwork } from '../../shared/artwork'
import { artworkFromRecord } from '../../shared/artwork/artworkRecords'
import { findWholePicture, isFramedByUser } from '../../shared/artwork/wholePicture'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { getTargetDimensions, toOrientationMode, type OrientationMode } from '../../shared/frameMatting'
import type { LocalCollectionService } from '../library/localCollectionService'
import type { AppSettingsService } from '../storage/appSettingsService'
import { canPanelShowFileAsIs } from './canPanelShowFileAsIs'
import type { PanelFiles } from './panelFiles'
import type { PictureWork } from './process/pictureWork'

interface TvFilesContext {
  panelFiles: PanelFiles
  images: Pick<PictureWork, 'readStoredSizeAndFormat'>
  library: Pick<LocalCollectionService, 'findArtifact' | 'deleteFileQuietly'>
  settings: Pick<AppSettingsService, 'usualOrientation'>
}

/** A picture to send. For a file of the library, `localPath` is enough. */
type PictureForTv = Partial<Artwork>

interface TvFileOptions {
  /** How the TV hangs; by default, the orientation in the settings. */
  orientation?: OrientationMode | null
  /** How a picture without a saved crop is cropped: true keeps its middle, false the part that stands out most. */
  isCentred?: boolean
}

/**
 * Makes files for TVs from pictures that are sent without asking the user for a crop or mat, for example by automations.
 * Decides whether a TV gets the saved file or a new one that fits its orientation. All code that sends such pictures
 * must use this class. `script/turnedTvs.test.ts` checks this.
 */
export class TvFiles {
  constructor(private readonly context: TvFilesContext) {}

  /** Makes a file for a TV in the temp folder. The caller must delete it. */
  async make(picture: PictureForTv, options: TvFileOptions = {}): Promise<string> {
    const { localPath } = picture
    if (!localPath) return this.makeFromOriginal(picture, options)
    return this.fitTempFile(
      await this.context.panelFiles.copyOrDownloadPicture({ localPath }),
      picture,
      options,
    )
  }

  /**
   * Fits a picture's temp file to a TV. Returns the same file if the TV can show it as it is. Otherwise, deletes it and
   * returns another one.
   */
  async fitTempFile(tempFile: string, picture: PictureForTv, options: TvFileOptions = {}): Promise<string> {
    const { panelFiles, images, library } = this.context
    const orientationMode = this.orientationIn(options)
    const known = await this.withLibraryRecord(picture)
    const { localPath, recipe, pictureArea } = known
    const isCollage = isCollageRecipe(recipe)
    if (localPath || isCollage) {
      const panel = getTargetDimensions(orientationMode)
      if (hasFixedMat(known) || (await canPanelShowFileAsIs(images, tempFile, panel))) return tempFile
    }
    const original = isCollage ? known : findWholePicture(known)
    if (original) {
      const remade = await this.makeFromOriginal({ ...original, recipe }, options, Boolean(localPath)).catch(
        (error: unknown) =>
          console.warn("A picture is made from its file, because its original can't be loaded:", error),
      )
      if (remade) await library.deleteFileQuietly(tempFile)
      if (remade || isCollage) return remade || tempFile
    }
    const framing = {
      orientationMode,
      isCentred: options.isCentred,
      pictureArea: localPath ? pictureArea : null,
    }
    return (await panelFiles.frameAndAlwaysDeleteSource(tempFile, null, framing)).path
  }

  /**
   * Downloads the whole catalogue picture of a library file, for a wall across which the picture is split. Null if the
   * user has framed the picture, or if there is no whole picture. The caller must delete the file.
   */
  async downloadWholeUnlessFramedByUser(
    picture: PictureForTv,
  ): Promise<{ imagePath: string; artwork: Artwork } | null> {
    const known = await this.withLibraryRecord(picture)
    const whole = isFramedByUser(known) ? null : findWholePicture(known)
    if (!whole) return null
    try {
      return { imagePath: await this.context.panelFiles.copyOrDownloadPicture(whole), artwork: whole }
    } catch (error) {
      console.warn('A wall gets the crop for one TV:', error)
      return null
    }
  }

  /**
   * Makes a file from a picture on the web, or from the photos of a collage. A crop or mat that was made for the other
   * orientation is left out.
   */
  private makeFromOriginal(
    { urls, recipe }: PictureForTv,
    options: TvFileOptions,
    mayUseLocalPhotos = false,
  ): Promise<string> {
    const { panelFiles } = this.context
    const orientationMode = this.orientationIn(options)
    if (isCollageRecipe(recipe))
      return panelFiles.renderCollage(recipe, { orientationMode, mayUseLocalPhotos })
    const fitting = recipe?.orientationMode === orientationMode ? recipe : null
    return panelFiles.makeForPanel(
      { urls, recipe: fitting },
      { orientationMode, isCentred: options.isCentred },
    )
  }

  private orientationIn = ({ orientation }: TvFileOptions): OrientationMode =>
    toOrientationMode(orientation ?? this.context.settings.usualOrientation())

  /**
   * Adds what the library knows about a file, such as its mat and the catalogue picture from which it was made. Many
   * records only have the file's path.
   */
  private async withLibraryRecord(picture: PictureForTv): Promise<Artwork> {
    const { library } = this.context
    const { localPath, originalRemoteEntry } = picture
    const artifact = localPath && !originalRemoteEntry ? await library.findArtifact(localPath) : null
    return { original: null, ...picture, ...(artifact && artworkFromRecord(artifact)) }
  }
}

/**
 * True for a file whose mat can't be removed, because it isn't known where the picture is inside it. Earlier versions
 * have saved such files. Any other framing would cut off parts of the mat.
 */
export const hasFixedMat = ({
  processingMode,
  pictureArea,
  recipe,
}: Pick<Artwork, 'processingMode' | 'pictureArea' | 'recipe'>): boolean =>
  !pictureArea &&
  !isCollageRecipe(recipe) &&
  (processingMode === 'custom-mat' || processingMode === 'collage')
