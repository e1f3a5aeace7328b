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
  /** For what is needed on the way, and for each original. */
  tempDir: string
  /** Answers a copy in `tempDir`, or fails when the photo is gone. */
  copyPhoto(localPath: string): Promise<string>
  renderRemoteArtifact(render: RemoteRender): Promise<string>
  renderCollageFromRecipe(render: CollageRender): Promise<string>
  deleteFileQuietly(path: string): Promise<void>
}

export interface PanelWish {
  /** Counts only where the artwork's recipe has none of its own. */
  orientationMode?: OrientationMode
  /** Where the result goes; to `tempDir` when left out. */
  artifactsDir?: string
  /** Without a recipe, the panel is filled with the middle of the picture, and not with what is most worth seeing. */
  isCentred?: boolean
}

/** Makes files from artworks, whether they lie on this computer, in a catalogue, or exist as a recipe only. */
export class PanelFiles {
  constructor(private readonly context: PanelFilesContext) {}

  /** A file for a TV's panel, as the artwork's recipe says; without a recipe it is fitted. It is the caller's to delete. */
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

  /** The whole picture at its own size, in a file that is the caller's to delete. */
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
