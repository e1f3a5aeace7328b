import type { PictureSize } from '../../shared/bridge/pictures'
import type { CropData, CropPct, FrameRenderOptions, OrientationMode, Size } from '../../shared/frameMatting'
import type { CollageRenderOptions } from '../../shared/collageLayouts'
import { renderCollageAndDeleteSources } from './renderCollage'
import { downloadAndResize, downloadOriginal } from './downloads'
import { renderForPanelAndDeleteSource } from './renderForPanel'
import { explainPixelLimitError } from './imageLimits'
import type { PictureTools } from './pictureTools'
import {
  DEFAULT_THUMBNAIL_EDGE_PX,
  createWebpCopy,
  createThumbnailBase64,
  cropAndDeleteSource,
  exportWithoutMetadataBase64,
  exportPartWithoutMetadataBase64,
  getAutoCropPct,
  getImageDimensions,
  resizeAndDeleteSource,
} from './singlePictures'

/**
 * Makes pictures for TVs, for the window and for uploads. Pass only downloads or temp copies to the methods that delete
 * their source file, and never the user's own photos. Methods with a `saveFolder` save the result in that folder, or in
 * the temp folder if `saveFolder` is null.
 */
export class ImageProcessor {
  private readonly tools: PictureTools

  constructor(tools: Omit<PictureTools, 'timeLimits'> & Partial<PictureTools>) {
    this.tools = { timeLimits: { original: 60_000, resized: 30_000 }, ...tools }
  }

  downloadOriginal(imageUrl: string, saveFolder: string | null = null): Promise<string> {
    return reported('❌ Image download failed:', downloadOriginal(this.tools, imageUrl, saveFolder))
  }

  downloadAndResize(imageUrl: string, dimensions: Size, saveFolder: string | null = null): Promise<string> {
    return reported(
      '❌ Image processing failed:',
      downloadAndResize(this.tools, imageUrl, dimensions, saveFolder),
    )
  }

  cropAndDeleteSource(
    imagePath: string,
    cropData: CropData,
    saveFolder: string | null = null,
  ): Promise<string> {
    return reported(
      '❌ Image cropping failed:',
      cropAndDeleteSource(this.tools, imagePath, cropData, saveFolder),
    )
  }

  resizeAndDeleteSource(
    imagePath: string,
    dimensions: Size,
    saveFolder: string | null = null,
  ): Promise<string> {
    return reported(
      '❌ Image resize failed:',
      resizeAndDeleteSource(this.tools, imagePath, dimensions, saveFolder),
    )
  }

  renderForPanelAndDeleteSource(
    imagePath: string,
    renderOptions: FrameRenderOptions = {},
    saveFolder: string | null = null,
  ): Promise<string> {
    return reported(
      '❌ Frame render failed:',
      renderForPanelAndDeleteSource(this.tools, imagePath, renderOptions, saveFolder),
    )
  }

  renderCollageAndDeleteSources(
    renderOptions: CollageRenderOptions = {},
    saveFolder: string | null = null,
  ): Promise<string> {
    return reported(
      '❌ Collage render failed:',
      renderCollageAndDeleteSources(this.tools, renderOptions, saveFolder),
    )
  }

  getImageDimensions(imagePath: string): Promise<PictureSize> {
    return reported('❌ Failed to get image dimensions:', getImageDimensions(this.tools, imagePath))
  }

  getAutoCropPct(imagePath: string, orientationMode: OrientationMode = 'landscape'): Promise<CropPct> {
    return reported(
      '❌ Failed to find the auto crop:',
      getAutoCropPct(this.tools, imagePath, orientationMode),
    )
  }

  createThumbnailBase64(imagePath: string, maxEdge: number = DEFAULT_THUMBNAIL_EDGE_PX): Promise<string> {
    return createThumbnailBase64(this.tools, imagePath, maxEdge)
  }

  /** Returns a WebP copy of a picture file, because browsers can't show every format. */
  createWebpCopy(imagePath: string, width: number, part: CropPct | null = null): Promise<Buffer> {
    return createWebpCopy(this.tools, imagePath, width, part)
  }

  exportWithoutMetadataBase64(imagePath: string): Promise<string> {
    return exportWithoutMetadataBase64(this.tools, imagePath)
  }

  exportPartWithoutMetadataBase64(imagePath: string, cropData: CropData, dimensions: Size): Promise<string> {
    return exportPartWithoutMetadataBase64(this.tools, imagePath, cropData, dimensions)
  }
}

async function reported<T>(failure: string, work: Promise<T>): Promise<T> {
  try {
    return await work
  } catch (error) {
    console.error(failure, error)
    throw explainPixelLimitError(error)
  }
}
