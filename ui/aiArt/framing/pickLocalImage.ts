import toast from 'react-hot-toast'
import { hostBridge } from '../../bridge'
import { toUserMessage } from '../../window/toUserMessage'

/** A photo of the user's own, which stays where it is. */
export interface LocalPhoto {
  localPath: string
  /** Upright. */
  width: number
  height: number
}

/** Null when none was picked or it can't be opened. */
export async function pickLocalImage(path?: string | null): Promise<LocalPhoto | null> {
  try {
    const localPath = path || (await hostBridge.file.selectImage())
    if (!localPath) return null
    const { width, height } = await hostBridge.image.getDimensions(localPath)
    return { localPath, width, height }
  } catch (error) {
    console.error('Failed to select image:', error)
    toast.error(toUserMessage(error, 'Failed to open image'))
    return null
  }
}
