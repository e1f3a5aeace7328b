import type { Orientation } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import { DEFAULT_FRAMING, type Framing } from '../../send/framing/framing'
import { fetchOriginal, resizeToScreen } from '../../send/framing/pictureSteps'
import { computeUploadCrop, shapeOf } from './photoFraming'
import type { LocalPhoto } from './pickLocalImage'

/** A photo as the account server gets it. */
export interface PreparedPhoto {
  preview: string
  base64: string
}

export const couldNotRead = "Couldn't read that photo"
const LONGEST_SIDE_PX = 1536

/**
 * Cuts the framed part out, or takes the whole photo without an orientation. The host does it: it opens what a phone or
 * a scanner writes, and the new file tells neither place nor camera.
 */
export async function cropPhotoForUpload(
  photo: LocalPhoto,
  orientation: Orientation | null,
  framing: Framing = DEFAULT_FRAMING,
): Promise<PreparedPhoto> {
  const { width, height } = photo
  const shape = orientation && shapeOf(orientation)
  const crop = computeUploadCrop(width, height, shape, framing, LONGEST_SIDE_PX)
  if (!crop) throw new Error(couldNotRead)
  let file: string | null = null
  try {
    file = await fetchOriginal(photo)
    file = await hostBridge.image.crop(file, { x: crop.sx, y: crop.sy, width: crop.sw, height: crop.sh })
    file = await resizeToScreen(file, { width: crop.width, height: crop.height })
    const preview = await hostBridge.file.readAsDataURL(file)
    return { preview, base64: preview.slice(preview.indexOf(',') + 1) }
  } catch (error) {
    console.error('Failed to prepare a photo for painting:', error)
    throw new Error(couldNotRead, { cause: error })
  } finally {
    if (file) void hostBridge.file.deleteTemp(file).catch(() => false)
  }
}
