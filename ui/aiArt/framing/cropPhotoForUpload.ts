import type { Orientation } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import { DEFAULT_FRAMING, type Framing } from '../../send/framing/cropShapes'
import { computeUploadCrop, tvAspectRatio } from './framingGeometry'
import type { LocalPhoto } from './pickLocalImage'

/** The copy of a photo that is sent to the account server. */
export interface PreparedPhoto {
  preview: string
  base64: string
}

export const unreadablePhotoText = "Couldn't read that photo"
const LONGEST_SIDE_PX = 1536

/**
 * Makes a reduced copy of the framed part or, if `orientation` is null, of the whole photo. The host does this, because
 * it can open formats that browsers can't, such as HEIC. The copy contains no metadata, which could tell where the
 * photo was taken.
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
