import type { PictureSize } from '../../shared/bridge/pictures'
import type { CropData, CropPct, FrameRenderOptions, OrientationMode, Size } from '../../shared/frameMatting'
import type { CollageRenderOptions } from '../../shared/collageLayouts'
import { renderCollage } from './collageRender'
import { downloadAndResize, downloadOriginal } from './downloads'
import { renderForFrame } from './frameRender'
import { explainPixelLimitError } from './imageLimits'
import type { PictureTools } from './pictureTools'
import {
  DEFAULT_THUMBNAIL_EDGE_PX,
  createSmallCopy,
  createThumbnailBase64,
  cropImage,
  exportForUploadBase64,
  exportPartForUploadBase64,
  getAutoCropPct,
  getImageDimensions,
  resizeImage,
} from './singlePictures'

/**
 * Makes pictures for TVs, for the window and for uploads. `cropImage`, `resizeImage`, `renderForFrame` and
 * `renderCollage` delete their source files once the result is written. So only pass them downloads or temp copies, and
 * never the user's own photos. Without `saveFolder`, the result is saved in the temp folder.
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

  cropImage(imagePath: string, cropData: CropData, saveFolder: string | null = null): Promise<string> {
    return reported('❌ Image cropping failed:', cropImage(this.tools, imagePath, cropData, saveFolder))
  }

  resizeImage(imagePath: string, dimensions: Size, saveFolder: string | null = null): Promise<string> {
    return reported('❌ Image resize failed:', resizeImage(this.tools, imagePath, dimensions, saveFolder))
  }

  renderForFrame(
    imagePath: string,
    renderOptions: FrameRenderOptions = {},
    saveFolder: string | null = null,
  ): Promise<string> {
    return reported(
      '❌ Frame render failed:',
      renderForFrame(this.tools, imagePath, renderOptions, saveFolder),
    )
  }

  renderCollage(renderOptions: CollageRenderOptions = {}, saveFolder: string | null = null): Promise<string> {
    return reported('❌ Collage render failed:', renderCollage(this.tools, renderOptions, saveFolder))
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
  createSmallCopy(imagePath: string, width: number, part: CropPct | null = null): Promise<Buffer> {
    return createSmallCopy(this.tools, imagePath, width, part)
  }

  exportForUploadBase64(imagePath: string): Promise<string> {
    return exportForUploadBase64(this.tools, imagePath)
  }

  exportPartForUploadBase64(imagePath: string, cropData: CropData, dimensions: Size): Promise<string> {
    return exportPartForUploadBase64(this.tools, imagePath, cropData, dimensions)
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
