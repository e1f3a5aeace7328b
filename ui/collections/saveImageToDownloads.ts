import type { Artwork } from '../../shared/artwork'
import type { SavedDownload } from '../../shared/bridge/library'
import { hasCode } from '../../shared/errorCodes'
import { hostBridge } from '../bridge'

type SavedPicture = Omit<SavedDownload, 'savedPath'> & { savedPath: string | null }

/**
 * Adds a copy of a picture file to the collection "Downloads" in the library, and returns the copy's path and record.
 * The caller still has to delete the file at `imagePath`.
 */
export async function saveImageToDownloads(
  imagePath: string,
  sourceImage: Artwork | null = null,
): Promise<SavedPicture> {
  try {
    const saved = await hostBridge.collections.saveToDownloads({ imagePath, sourceImage })
    return { ...saved, savedPath: saved.savedPath || null }
  } catch (error) {
    if (hasCode(error, 'NO_HANDLER'))
      throw new Error('Restart Orvella to use saved collections.', { cause: error })
    throw error
  }
}
