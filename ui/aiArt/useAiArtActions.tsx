import { useCallback, useState } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../shared/artwork'
import { hostBridge } from '../bridge'
import { AddToCollectionModal } from '../collections/adding/AddToCollectionModal'
import { reloadCollections } from '../collections/reloadCollections'
import { saveImageToDownloads } from '../collections/saveImageToDownloads'
import { deleteTempPictureOnceHidden } from '../send/sending/deleteTempPictureOnceHidden'
import { useDeliver } from '../send/sending/useDeliver'
import { useAskForSendTarget } from '../send/sendTo/sendToContext'
import { withPageKeptOpen } from '../window/withPageKeptOpen'

/**
 * Actions for paintings: send them to a TV, add them to a collection, or download them. The screen must render
 * `modals`, which contains the dialog for choosing a collection.
 */
export function useAiArtActions() {
  const askForTv = useAskForSendTarget()
  const deliver = useDeliver()
  const [collected, setCollected] = useState<Artwork | Artwork[] | null>(null)
  return {
    sendToTv: useCallback(
      async (painting: Artwork) => {
        const target = await askForTv([painting])
        const { orientation } = painting
        if (target)
          await deliver({ pictures: [{ image: painting }], ...target, isSendOnly: true, orientation })
      },
      [askForTv, deliver],
    ),
    addToCollection: useCallback((paintings: Artwork | Artwork[]) => setCollected(paintings), []),
    download: useCallback((painting: Artwork) => withPageKeptOpen(() => download(painting)), []),
    modals: (
      <AddToCollectionModal
        isOpen={collected !== null}
        imageData={collected}
        onClose={() => setCollected(null)}
      />
    ),
  }
}

/** Saves the painting unchanged. `deliver` isn't used for this, because it makes files for TVs. */
async function download(painting: Artwork): Promise<void> {
  const id = toast.loading('Saving painting...')
  let file: string | null = null
  try {
    file = await hostBridge.image.downloadOriginal(painting.urls?.full ?? '')
    await saveImageToDownloads(file, painting)
    toast.success('Saved to your Orvella folder', { id })
    void reloadCollections()
  } catch (error) {
    console.error('Failed to save a painting:', error)
    toast.error("Couldn't save the painting. Try again.", { id })
  } finally {
    if (file) void deleteTempPictureOnceHidden(file)
  }
}
