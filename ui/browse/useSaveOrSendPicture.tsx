import { useState } from 'react'
import type { Artwork } from '../../shared/artwork'
import { SerialQueue } from '../../shared/serialQueue'
import { tvKeyOf } from '../../shared/tvKeys'
import { AddToCollectionModal } from '../collections/adding/AddToCollectionModal'
import type { UserCollection } from '../collections/userCollection'
import { selectionKeyOf } from '../parts/grid/selection'
import { useAskUser } from '../parts/hooks/useAskUser'
import { CropAdjustModal } from '../send/framing/editor/CropAdjustModal'
import type { ImageAdjustment } from '../send/framing/adjustment'
import { SaveOrSendPictureDialog } from '../send/importing/SaveOrSendPictureDialog'
import type { Destination } from '../send/sending/delivery'
import { useDeliverAndHideCardOnLeave } from '../send/sending/useDeliverAndHideCardOnLeave'
import type { WindowTv } from '../window/savedTvs'

/**
 * The user's framing of each picture that is being sent or saved. If sending or saving fails, the next attempt starts
 * with this framing.
 */
const framings = new Map<string, ImageAdjustment>()

const framingKeyOf = (image: Artwork, tv: WindowTv | null) => `${tvKeyOf(tv)} ${selectionKeyOf(image)}`

interface Framed {
  adjustment: ImageAdjustment
  tv: WindowTv | null
}

interface OnePictureOptions {
  /**
   * Sends pictures without saving them on this computer, because they are in a collection already. Files of the library
   * are sent without any dialog.
   */
  sendsOnly?: boolean
  preferredCollectionId?: string
}

/**
 * Returns functions that save or send one picture, and the dialogs for this. In the first dialog, the user chooses a
 * collection, in the second one the framing.
 */
export function useSaveOrSendPicture({ sendsOnly = false, preferredCollectionId }: OnePictureOptions = {}) {
  const { ask, question } = useAskUser()
  const deliver = useDeliverAndHideCardOnLeave()
  /**
   * More pictures can be chosen while the dialogs for the first one are open. Their dialogs follow one after another.
   */
  const [turns] = useState(() => new SerialQueue())

  const askAndDeliver = async (image: Artwork, chosenTv: WindowTv | null, isAgain = false) => {
    const isSendOnly = sendsOnly && chosenTv !== null
    const choice = await ask<Destination & { isManual?: boolean }>(({ isOpen, answer }) => (
      <SaveOrSendPictureDialog
        isOpen={isOpen}
        tv={chosenTv}
        onlySaves={!chosenTv}
        preferredCollectionId={preferredCollectionId}
        tempOnlyTvSend={isSendOnly}
        onSelectManual={(destination) => answer({ ...destination, isManual: true })}
        onSelectAuto={answer}
        onClose={() => answer(null)}
      />
    ))
    if (!choice) return
    const { isManual } = choice
    let { collection } = choice
    const framed = isManual
      ? await ask<Framed>(({ isOpen, answer }) => (
          <CropAdjustModal
            isOpen={isOpen}
            image={image}
            tv={choice.tv}
            initialAdjustment={framings.get(framingKeyOf(image, choice.tv))}
            tempOnlyTvSend={isSendOnly}
            saveToCollection={Boolean(collection)}
            onSendOrSave={(adjustment, tv) => answer({ adjustment, tv })}
            onClose={() => answer(null)}
          />
        ))
      : { adjustment: undefined, tv: choice.tv }
    if (!framed) return
    const { adjustment, tv } = framed
    const key = framingKeyOf(image, choice.tv)
    if (adjustment) framings.set(key, adjustment)
    // A user without collections can begin to send a picture, and then press "Save to Collection" in the crop dialog.
    if (!tv && !collection) {
      collection = await ask<UserCollection>(({ isOpen, answer }) => (
        <AddToCollectionModal
          isOpen={isOpen}
          mode="select"
          imageData={image}
          onSelectCollection={answer}
          onClose={() => answer(null)}
        />
      ))
      if (!collection) return
    }
    const pictures = [{ image, framing: adjustment ?? ('automatic' as const) }]
    void deliver({ pictures, tv, collection, isSendOnly, isAgain }).then((result) => {
      if (!result?.failure && framings.get(key) === adjustment) framings.delete(key)
    })
  }

  return {
    download: (image: Artwork) => void turns.run(() => askAndDeliver(image, null)),
    send(image: Artwork, tv: WindowTv, isAgain = false) {
      // A file of the library has already been framed, so no dialog is needed.
      if (sendsOnly && image.localPath) {
        void deliver({ pictures: [{ image }], tv, isSendOnly: true, isAgain })
      } else void turns.run(() => askAndDeliver(image, tv, isAgain))
    },
    dialogs: question,
  }
}
