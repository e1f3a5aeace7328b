import toast from 'react-hot-toast'
import { hostBridge } from '../../bridge'
import { localFileUrl } from '../../parts/pictureAddress'
import { toUserMessage } from '../../window/toUserMessage'

/** A photo of the user's own, which stays where it is. */
export interface LocalPhoto {
  id: string
  isLocal: true
  localPath: string
  /** Upright. */
  width: number
  height: number
  urls: { regular: string; thumb: string }
}

/** Null when none was picked or it can't be opened. */
export async function pickLocalImage(path?: string | null): Promise<LocalPhoto | null> {
  try {
    const localPath = path || (await hostBridge.file.selectImage())
    if (!localPath) return null
    const { width, height } = await hostBridge.image.getDimensions(localPath)
    const url = localFileUrl(localPath)!
    return {
      id: `local-${Date.now()}`,
      isLocal: true,
      localPath,
      width,
      height,
      urls: { regular: url, thumb: url },
    }
  } catch (error) {
    console.error('Failed to select image:', error)
    toast.error(toUserMessage(error, 'Failed to open image'))
    return null
  }
}
