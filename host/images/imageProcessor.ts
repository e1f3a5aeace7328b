import type { PictureSize } from '../../shared/bridge/pictures'
import type { CropData, CropPct, FrameRenderOptions, OrientationMode, Size } from '../../shared/frameMatting'
import type { CollageRenderOptions } from '../../shared/collageLayouts'
import { DownloadRetries } from './downloads/downloadRetries'
import { downloadOriginal, downloadIntoMemory, type DownloadTools } from './downloads/downloads'
import type { PictureWork } from './process/pictureWork'
import { photoFilesOfCollageOrThrow } from './operations/renderCollage'
import { DEFAULT_THUMBNAIL_EDGE_PX } from './operations/previews'

/**
 * Makes pictures for TVs, for the window and for uploads. Pass only downloads or temp copies to the methods that delete
 * their source file, and never the user's own photos. If such a method fails, the source file stays. Methods with a
 * `saveFolder` save the result in that folder, or in the temp folder if `saveFolder` is null.
 */
export class ImageProcessor {
  private readonly tools: DownloadTools

  constructor(
    private readonly work: PictureWork,
    tools: Omit<DownloadTools, 'timeLimits' | 'retries'> & Partial<DownloadTools>,
  ) {
    const timeLimits = { original: 60_000, resized: 30_000 }
    this.tools = { timeLimits, retries: new DownloadRetries(1000), ...tools }
  }

  downloadOriginal(imageUrl: string, saveFolder: string | null = null): Promise<string> {
    return logIfFails('❌ Image download failed:', downloadOriginal(this.tools, imageUrl, saveFolder))
  }

  downloadAndResizeToFill(
    imageUrl: string,
    dimensions: Size,
    saveFolder: string | null = null,
  ): Promise<string> {
    const resize = async () => {
      const bytes = await downloadIntoMemory(this.tools, imageUrl)
      return this.tools.files.create({ namePrefix: 'frame', saveFolder }, (path) =>
        this.work.saveResizedDownload(bytes, dimensions, path),
      )
    }
    return logIfFails('❌ Image processing failed:', resize())
  }

  cropAndDeleteSource(
    imagePath: string,
    cropData: CropData,
    saveFolder: string | null = null,
  ): Promise<string> {
    const sourcesToDelete = { paths: [imagePath], deletionWarning: 'Could not delete original file:' }
    return logIfFails(
      '❌ Image cropping failed:',
      this.tools.files.create({ namePrefix: 'frame-cropped', saveFolder, sourcesToDelete }, (path) =>
        this.work.saveCropped(imagePath, cropData, path),
      ),
    )
  }

  resizeToFillAndDeleteSource(
    imagePath: string,
    dimensions: Size,
    saveFolder: string | null = null,
  ): Promise<string> {
    const sourcesToDelete = { paths: [imagePath], deletionWarning: 'Could not delete cropped file:' }
    return logIfFails(
      '❌ Image resize failed:',
      this.tools.files.create({ namePrefix: 'frame-final', saveFolder, sourcesToDelete }, (path) =>
        this.work.saveResizedToFill(imagePath, dimensions, path),
      ),
    )
  }

  renderForPanelAndDeleteSource(
    imagePath: string,
    renderOptions: FrameRenderOptions = {},
    saveFolder: string | null = null,
  ): Promise<string> {
    const sourcesToDelete = { paths: [imagePath], deletionWarning: 'Could not delete render source:' }
    return logIfFails(
      '❌ Frame render failed:',
      this.tools.files.create({ namePrefix: 'frame-final', saveFolder, sourcesToDelete }, (path) =>
        this.work.renderForPanel(imagePath, renderOptions, path),
      ),
    )
  }

  renderCollageAndDeleteSources(
    renderOptions: CollageRenderOptions = {},
    saveFolder: string | null = null,
  ): Promise<string> {
    const render = async () => {
      const paths = photoFilesOfCollageOrThrow(renderOptions)
      const sourcesToDelete = { paths, deletionWarning: 'Could not delete collage source:' }
      return this.tools.files.create({ namePrefix: 'collage-final', saveFolder, sourcesToDelete }, (path) =>
        this.work.renderCollage(renderOptions, path),
      )
    }
    return logIfFails('❌ Collage render failed:', render())
  }

  getUprightDimensions(imagePath: string): Promise<PictureSize> {
    return logIfFails(
      '❌ Failed to get image dimensions:',
      this.withFileAccess(imagePath, () => this.work.getUprightDimensions(imagePath)),
    )
  }

  getAutoCropPct(imagePath: string, orientationMode: OrientationMode = 'landscape'): Promise<CropPct> {
    return logIfFails(
      '❌ Failed to find the auto crop:',
      this.withFileAccess(imagePath, () => this.work.getAutoCropPct(imagePath, orientationMode)),
    )
  }

  /** Throws unless `maxEdge` is between 64 and 1024 pixels. */
  createThumbnailBase64(imagePath: string, maxEdge: number = DEFAULT_THUMBNAIL_EDGE_PX): Promise<string> {
    return this.withFileAccess(imagePath, () => this.work.createThumbnailBase64(imagePath, maxEdge))
  }

  /** Returns a WebP copy of a picture file, because browsers can't show every format. */
  encodeWebpCopy(imagePath: string, maxWidth: number, part: CropPct | null = null): Promise<Buffer> {
    return this.withFileAccess(imagePath, () => this.work.encodeWebpCopy(imagePath, maxWidth, part))
  }

  exportWithoutMetadataBase64(imagePath: string): Promise<string> {
    return this.withFileAccess(imagePath, () => this.work.exportWithoutMetadataBase64(imagePath))
  }

  exportPartWithoutMetadataBase64(imagePath: string, cropData: CropData, dimensions: Size): Promise<string> {
    return this.withFileAccess(imagePath, () =>
      this.work.exportPartWithoutMetadataBase64(imagePath, cropData, dimensions),
    )
  }

  private withFileAccess<T>(imagePath: string, work: () => Promise<T>): Promise<T> {
    return this.tools.files.withAccess(imagePath, work)
  }
}

async function logIfFails<T>(failure: string, work: Promise<T>): Promise<T> {
  try {
    return await work
  } catch (error) {
    console.error(failure, error)
    throw error
  }
}
