import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { hostBridge } from '../../bridge'
import { toUserMessage } from '../../window/toUserMessage'
import { toJpegUrl } from './photoFiles'

/** One photo of the user's own, its picture included. Null when none was picked or it can't be opened. */
export async function pickLocalImage(path?: string | null): Promise<Artwork | null> {
  try {
    const localPath = path || (await hostBridge.file.selectImage())
    if (!localPath) return null
    const { width, height, needsCopy } = await hostBridge.image.getDimensions(localPath)
    const picture = needsCopy
      ? toJpegUrl(await hostBridge.image.exportForUpload(localPath))
      : await hostBridge.file.readAsDataURL(localPath)
    const urls = { regular: picture, thumb: picture }
    return { id: `local-${Date.now()}`, isLocal: true, localPath, width, height, urls }
  } catch (error) {
    console.error('Failed to select image:', error)
    toast.error(toUserMessage(error, 'Failed to open image'))
    return null
  }
}
