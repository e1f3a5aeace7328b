import { useState } from 'react'
import type { Artwork } from '../../shared/artwork'
import { AddToCollectionModal } from '../collections/adding/AddToCollectionModal'
import { useDeliverAndHideCardOnLeave } from '../send/sending/useDeliverAndHideCardOnLeave'
import { useAskForTvToSendTo } from '../send/sendTo/sendToContext'
import { withPageKeptOpen } from '../window/withPageKeptOpen'
import { savePaintingInLibrary } from './savePaintingInLibrary'

/**
 * Actions for paintings: send them to a TV, add them to a collection, or download them. The screen must render
 * `modals`, which contains the dialog for choosing a collection.
 */
export function useAiArtActions() {
  const askForTv = useAskForTvToSendTo()
  const deliver = useDeliverAndHideCardOnLeave()
  const [collected, setCollected] = useState<Artwork | Artwork[] | null>(null)
  const sendToTv = async (painting: Artwork) => {
    const target = await askForTv([painting])
    const { orientation } = painting
    if (target) await deliver({ pictures: [{ image: painting }], ...target, isSendOnly: true, orientation })
  }
  return {
    sendToTv,
    addToCollection: (paintings: Artwork | Artwork[]) => setCollected(paintings),
    download: (painting: Artwork) => withPageKeptOpen(() => savePaintingInLibrary(painting)),
    modals: (
      <AddToCollectionModal
        isOpen={collected !== null}
        imageData={collected}
        onClose={() => setCollected(null)}
      />
    ),
  }
}
