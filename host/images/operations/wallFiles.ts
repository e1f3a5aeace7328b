import type { Rect, Size } from '../../../shared/frameMatting'
import { withFastJpegOutput } from './encoding'
import { openUpright, readHeader } from './openPicture'
import type { SharpLoader } from '../decoding/sharpLoader'

const PANEL_QUALITY = 92
const THUMBNAIL_EDGE_PX = 480
const THUMBNAIL_QUALITY = 82

/** Writes the file for a TV of a wall. `part`, in pixels of the upright picture, fills the whole screen. */
export async function writePartForPanel(
  images: SharpLoader,
  imagePath: string,
  part: Rect,
  { width, height }: Size,
  outputPath: string,
): Promise<void> {
  const header = await readHeader(images, imagePath)
  const picture = await openUpright(images, imagePath, { header, crop: part })
  await withFastJpegOutput(picture.resize(width, height, { fit: 'cover' }), PANEL_QUALITY).toFile(outputPath)
}

/** Writes a thumbnail of a file that was made for a TV's panel. */
export async function writeThumbnailOfPanelFile(
  images: SharpLoader,
  panelFile: string,
  outputPath: string,
): Promise<void> {
  await images
    .getSharp()(panelFile)
    .resize(THUMBNAIL_EDGE_PX, THUMBNAIL_EDGE_PX, { fit: 'inside' })
    .jpeg({ quality: THUMBNAIL_QUALITY })
    .toFile(outputPath)
}
