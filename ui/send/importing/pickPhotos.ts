import toast from 'react-hot-toast'
import { hostBridge } from '../../bridge'
import { invalidateCachedPhoto } from '../../parts/loadableAddress'
import { toStagedFile, type StagedFile } from './stagedFiles'

/**
 * Lets the user choose photos on this computer. Returns an empty list if the user chooses none, and after an error
 * message.
 */
export async function pickPhotos(): Promise<StagedFile[]> {
  try {
    const paths = (await hostBridge.file.selectImages()) ?? []
    paths.forEach(invalidateCachedPhoto)
    return paths.map((path) => toStagedFile(path))
  } catch (error) {
    console.error('Failed to pick photos:', error)
    toast.error("Couldn't open the photo picker.")
    return []
  }
}
