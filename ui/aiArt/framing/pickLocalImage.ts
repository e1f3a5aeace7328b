import toast from 'react-hot-toast'
import { hostBridge } from '../../bridge'
import { invalidateCachedPhoto } from '../../parts/loadableAddress'
import { toUserMessage } from '../../window/toUserMessage'

/** A photo on this computer. Orvella never changes the file. */
export interface LocalPhoto {
  localPath: string
  /** The width and height of the upright photo, after applying the rotation in the metadata (EXIF). */
  width: number
  height: number
}

/**
 * Lets the user choose a photo or, if `path` is given, opens that photo. Null if the user chose none, or if the photo
 * can't be opened. In the second case, the user gets a message.
 */
export async function pickLocalImage(path?: string | null): Promise<LocalPhoto | null> {
  try {
    const localPath = path || (await hostBridge.file.selectImage())
    if (!localPath) return null
    invalidateCachedPhoto(localPath)
    const { width, height } = await hostBridge.image.getDimensions(localPath)
    return { localPath, width, height }
  } catch (error) {
    console.error('Failed to select image:', error)
    toast.error(toUserMessage(error, 'Failed to open image'))
    return null
  }
}
