import type { Artwork } from '../../shared/artwork'
import { downloadUrlOf } from '../../shared/artworkReaders'
import { isCollageRecipe } from '../../shared/collageLayouts'
import {
  buildArtworkRecipe,
  computeCoverCropPct,
  getTargetDimensions,
  type ArtworkRecipe,
  type OrientationMode,
} from '../../shared/frameMatting'
import type { CollageRender, PictureOperations, RemoteRender } from './recipeRenders'

export interface PanelFilesContext {
  pictures: PictureOperations
  /** The folder for intermediate files and for originals. */
  tempDir: string
  /** Returns a copy in `tempDir`. Throws if the photo no longer exists. */
  copyPhoto(localPath: string): Promise<string>
  renderRemoteArtifact(render: RemoteRender): Promise<string>
  renderCollageFromRecipe(render: CollageRender): Promise<string>
  deleteFileQuietly(path: string): Promise<void>
}

export interface PanelWish {
  /** Only used if the artwork's recipe has no orientation. */
  orientationMode?: OrientationMode
  /** The folder for the result; `tempDir` by default. */
  artifactsDir?: string
  /** Without a recipe, the middle of the picture fills the panel, instead of the part that stands out most. */
  isCentred?: boolean
}

/**
 * Makes picture files from artworks: photos of this computer, catalogue pictures, and collages, which are only a
 * recipe.
 */
export class PanelFiles {
  constructor(private readonly context: PanelFilesContext) {}

  /** Makes a file in the size of a TV's panel, by the artwork's recipe if it has one. The caller deletes the file. */
  async makeForPanel(
    artwork: Artwork,
    { orientationMode, artifactsDir, isCentred }: PanelWish = {},
  ): Promise<string> {
    const { pictures, tempDir, renderRemoteArtifact, deleteFileQuietly } = this.context
    const { localPath, recipe } = artwork
    const folder = artifactsDir ?? tempDir
    if (!localPath && isCollageRecipe(recipe)) return this.buildCollage(recipe, folder)
    const own = isCollageRecipe(recipe) ? null : recipe
    const original = await this.fetchOriginal(artwork)
    try {
      return await renderRemoteArtifact({
        downloadedPath: original,
        artifactsDir: folder,
        recipe: own ?? (isCentred ? await this.cutToMiddle(original, orientationMode) : null),
        orientationMode,
        imageProcessor: pictures,
      })
    } catch (error) {
      await deleteFileQuietly(original)
      throw error
    }
  }

  /** The whole picture at its original size, as a file that the caller deletes. */
  async fetchOriginal({ localPath, recipe, ...artwork }: Artwork): Promise<string> {
    const { pictures, tempDir, copyPhoto } = this.context
    if (localPath) return copyPhoto(localPath)
    if (isCollageRecipe(recipe)) return this.buildCollage(recipe, tempDir)
    const url = downloadUrlOf(artwork)
    if (!url) throw new Error('Missing remote image URL')
    return pictures.downloadOriginal(url, tempDir)
  }

  private async cutToMiddle(
    original: string,
    orientationMode?: OrientationMode,
  ): Promise<ArtworkRecipe | null> {
    const { width, height } = await this.context.pictures.getImageDimensions(original)
    const panel = getTargetDimensions(orientationMode)
    const cropSelection = computeCoverCropPct(width, height, panel.width, panel.height)
    return buildArtworkRecipe({ orientationMode, cropSelection })
  }

  private buildCollage(recipe: CollageRender['recipe'], artifactsDir: string): Promise<string> {
    const { pictures, tempDir, renderCollageFromRecipe } = this.context
    return renderCollageFromRecipe({ recipe, tempDir, artifactsDir, imageProcessor: pictures })
  }
}
