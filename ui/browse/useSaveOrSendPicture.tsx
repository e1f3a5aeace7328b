import { useCallback, useState } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../shared/artwork'
import { hasRender } from '../collections/store/references'
import { CropAdjustModal } from '../send/framing/crop/CropAdjustModal'
import { ImageStaging } from '../send/importing/ImageStaging'
import type { CollectionReference, StagingChoice } from '../send/importing/stagingChoice'
import { makeSavedImageRecord } from '../send/savedImageRecord'
import { deleteUnwantedCopies } from '../send/sending/localCopies'
import { useSendAsItIs } from '../send/sending/useSendAsItIs'
import type { WindowTv } from '../window/savedTvs'
import { useStore, useStoreActions } from '../window/store/appStore'

interface Picked {
  image: Artwork
  /** Null for a download. */
  tv: WindowTv | null
  /**
   * The time at which the user chose the picture. It is the key of the first dialog, so that each picture gets a new
   * dialog.
   */
  at: number
  /** The user's choice in the first dialog. */
  decision?: StagingChoice & { isAutomatic: boolean }
}

interface OnePictureOptions {
  /** Sends pictures without saving them on this computer, because they are in a collection already. */
  sendsOnly?: boolean
  preferredCollectionId?: string
}

/** Saves or sends one picture: first the user chooses a collection, then the framing. Returns the dialogs for that. */
export function useSaveOrSendPicture({ sendsOnly = false, preferredCollectionId }: OnePictureOptions = {}) {
  /** A queue: another picture can be added while the dialogs of the first one are still open. */
  const [waiting, setWaiting] = useState<readonly Picked[]>([])
  const sendAsItIs = useSendAsItIs()
  const { addImagesBulkThunk: addImages, loadUserCollections: load } = useStoreActions(
    (actions) => actions.userCollections,
  )
  const { getState } = useStore()

  const [picked] = waiting
  const { image = null, tv = null, decision } = picked ?? {}
  const collection = decision?.addToCollection ? decision.collection : null

  const isSendOnly = sendsOnly && tv !== null

  const close = () => setWaiting((list) => list.filter((one) => one !== picked))
  const decide = (isAutomatic: boolean) => (choice: StagingChoice) => {
    const decided = picked && { ...picked, decision: { ...choice, isAutomatic } }
    if (decided) setWaiting((list) => list.map((one) => (one === picked ? decided : one)))
  }

  /** Called when the picture is ready. That can be long after its dialog was closed, while another picture is open. */
  const complete = (savedPath: string | null, artwork: Artwork | null) => {
    close()
    if (savedPath && collection && image) {
      void keepIn(collection, makeSavedImageRecord(savedPath, artwork ?? image))
    } else void deleteUnwantedCopies([savedPath])
  }

  const keepIn = async ({ id, name }: CollectionReference, saved: Artwork) => {
    const isThere = () =>
      getState().userCollections.collections.some((one) => one.id === id && hasRender(one, saved))
    try {
      // A picture that is already in the collection isn't added again, for example when it is sent to a second TV. The
      // collections are reloaded first, because another device may have removed the picture.
      if (isThere()) await load()
      if (!isThere()) await addImages({ collectionId: id, imagesArray: [saved] })
      toast.success(`Saved to ${name}`)
      await deleteUnwantedCopies([saved.localPath])
    } catch (error) {
      console.error('Failed to add the saved image to its collection:', error)
      toast.error(`Image saved, but couldn't be added to ${name}`)
    }
  }

  const add = useCallback(
    (image: Artwork, tv: WindowTv | null) => setWaiting((list) => [...list, { image, tv, at: Date.now() }]),
    [],
  )
  return {
    download: useCallback((image: Artwork) => add(image, null), [add]),
    send: useCallback(
      (image: Artwork, tv: WindowTv) => {
        // A library file has already been framed, so no dialog is needed.
        if (sendsOnly && image.isLocal) void sendAsItIs({ image, tv })
        else add(image, tv)
      },
      [add, sendsOnly, sendAsItIs],
    ),
    dialogs: (
      <>
        <ImageStaging
          key={picked?.at}
          isOpen={image !== null && !decision}
          tv={tv}
          onlySaves={!tv}
          preferredCollectionId={preferredCollectionId}
          tempOnlyTvSend={isSendOnly}
          onSelectManual={decide(false)}
          onSelectAuto={decide(true)}
          onClose={close}
        />
        <CropAdjustModal
          isOpen={decision !== undefined}
          image={image}
          autoCrop={decision?.isAutomatic}
          tv={decision?.tv}
          tempOnlyTvSend={isSendOnly}
          saveToCollection={collection !== null}
          onClose={close}
          onComplete={complete}
        />
      </>
    ),
  }
}
