import toast from 'react-hot-toast'
import type { Artwork } from '../../shared/artwork'
import { hostBridge } from '../bridge'
import { tryToReloadCollections } from '../collections/tryToReloadCollections'
import { saveImageToDownloads } from '../collections/saveImageToDownloads'
import { deleteTempPictureOnceHidden } from '../send/sending/deleteTempPictureOnceHidden'

/**
 * Saves the painting unchanged in the library, and tells the user whether this has worked. `deliver` isn't used for
 * this, because it makes files for TVs.
 */
export async function savePaintingInLibrary(painting: Artwork): Promise<void> {
  const id = toast.loading('Saving painting...')
  let file: string | null = null
  try {
    file = await hostBridge.image.downloadOriginal(painting.urls?.full ?? '')
    await saveImageToDownloads(file, painting)
    toast.success('Saved to your Orvella folder', { id })
    void tryToReloadCollections()
  } catch (error) {
    console.error('Failed to save a painting:', error)
    toast.error("Couldn't save the painting. Try again.", { id })
  } finally {
    if (file) void deleteTempPictureOnceHidden(file)
  }
}
