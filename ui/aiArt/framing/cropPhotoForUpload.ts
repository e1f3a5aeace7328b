import type { Orientation } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import { DEFAULT_FRAMING, type Framing } from '../../send/framing/cropShapes'
import { computeUploadCrop, tvAspectRatio } from './framingGeometry'
import type { LocalPhoto } from './pickLocalImage'

/** A photo in the form in which the account server gets it. */
export interface PreparedPhoto {
  preview: string
  base64: string
}

export const unreadablePhotoText = "Couldn't read that photo"
const LONGEST_SIDE_PX = 1536

/**
 * Cuts out the framed part, or takes the whole photo if `orientation` is null. The host does the work, because it opens
 * formats that browsers don't (such as HEIC), and the copy has no metadata about place or camera.
 */
export async function cropPhotoForUpload(
  { localPath, width, height }: LocalPhoto,
  orientation: Orientation | null,
  framing: Framing = DEFAULT_FRAMING,
): Promise<PreparedPhoto> {
  const aspectRatio = orientation && tvAspectRatio(orientation)
  const crop = computeUploadCrop(width, height, aspectRatio, framing, LONGEST_SIDE_PX)
  if (!crop) throw new Error(unreadablePhotoText)
  try {
    const base64 = await hostBridge.image.exportPartForUpload(
      localPath,
      { x: crop.sx, y: crop.sy, width: crop.sw, height: crop.sh },
      { width: crop.width, height: crop.height },
    )
    return { preview: `data:image/jpeg;base64,${base64}`, base64 }
  } catch (error) {
    console.error('Failed to prepare a photo for painting:', error)
    throw new Error(unreadablePhotoText, { cause: error })
  }
}
