import toast from 'react-hot-toast'
import type { Artwork } from '../../shared/artwork'
import { hostBridge } from '../bridge'
import { tryToReloadCollections } from '../collections/tryToReloadCollections'
import { saveImageToDownloads } from '../collections/saveImageToDownloads'
import { Button } from '../parts/Button'
import { MessageButtons } from '../parts/MessageButtons'
import { deleteTempPictureOnceHidden } from '../send/sending/deleteTempPictureOnceHidden'

/** Long enough to read the message and press its button, in milliseconds. */
const messageMs = 10_000

/**
 * Saves the painting unchanged in the library, and tells the user whether this has worked. `deliver` isn't used for
 * this, because it makes files for TVs.
 */
export async function savePaintingInLibrary(painting: Artwork): Promise<void> {
  const id = toast.loading('Saving painting...')
  let file: string | null = null
  try {
    file = await hostBridge.image.downloadOriginal(painting.urls?.full ?? '')
    const { savedPath } = await saveImageToDownloads(file, painting)
    // The window doesn't show the library's Downloads, so without the button, users couldn't find the file.
    const showInFolder = () => {
      toast.dismiss(id)
      if (savedPath) hostBridge.shell.showItemInFolder(savedPath).catch(() => {})
    }
    toast.success(
      <>
        <p>Saved to your Orvella folder</p>
        {savedPath && (
          <MessageButtons>
            <Button small onClick={showInFolder}>
              Show in Folder
            </Button>
          </MessageButtons>
        )}
      </>,
      { id, duration: messageMs },
    )
    void tryToReloadCollections()
  } catch (error) {
    console.error('Failed to save a painting:', error)
    toast.error("Couldn't save the painting. Try again.", { id })
  } finally {
    if (file) void deleteTempPictureOnceHidden(file)
  }
}
