import { useCallback, useState } from 'react'
import type { Artwork } from '../../shared/artwork'
import { tvKeyOf } from '../../shared/tvKeys'
import { selectionKeyOf } from '../parts/grid/selection'
import { CropAdjustModal } from '../send/framing/crop/CropAdjustModal'
import type { ImageAdjustment } from '../send/framing/adjustment'
import { ImageStaging } from '../send/importing/ImageStaging'
import type { StagingChoice } from '../send/importing/stagingChoice'
import { useDeliver } from '../send/sending/useDeliver'
import type { WindowTv } from '../window/savedTvs'

interface Picked {
  image: Artwork
  /** The TV that gets the picture. Null if it is only saved in a collection. */
  tv: WindowTv | null
  /** A new key for each picture, so that React resets the first dialog. */
  key: number
  /**
   * The user's choice in the first dialog. It is set while the second dialog is open, in which the user frames the
   * picture.
   */
  choice?: StagingChoice
  /** The user's framing in the last attempt to send this picture to this TV, unless that attempt has succeeded. */
  lastAdjustment?: ImageAdjustment
}

let lastKey = 0

/**
 * The user's framing of each picture that is being sent or saved. If that fails, the framing is kept, and the next
 * attempt starts with it.
 */
const pending = new Map<string, ImageAdjustment>()

const pendingKey = (image: Artwork, tv: WindowTv | null) => `${tvKeyOf(tv)} ${selectionKeyOf(image)}`

interface OnePictureOptions {
  /** Sends pictures without saving them on this computer, because they are in a collection already. */
  sendsOnly?: boolean
  preferredCollectionId?: string
}

/**
 * Returns functions that save or send one picture, and the dialogs for this. In the first dialog, the user chooses a
 * collection, in the second one the framing.
 */
export function useSaveOrSendPicture({ sendsOnly = false, preferredCollectionId }: OnePictureOptions = {}) {
  /**
   * The pictures for which the user must still answer the dialogs. More pictures can be added while the dialogs of the
   * first picture are open. A picture leaves the queue when its dialogs are finished.
   */
  const [waiting, setWaiting] = useState<readonly Picked[]>([])
  const deliver = useDeliver()

  const [picked] = waiting
  const { image = null, tv = null, choice } = picked ?? {}
  const isSendOnly = sendsOnly && tv !== null
  const close = () => setWaiting((list) => list.filter((one) => one !== picked))

  const process = async (
    { collection }: StagingChoice,
    to: WindowTv | null,
    adjustment?: ImageAdjustment,
  ) => {
    if (!image) return
    close()
    const key = pendingKey(image, to)
    if (adjustment) pending.set(key, adjustment)
    const result = await deliver({
      pictures: [{ image, framing: adjustment ?? 'automatic' }],
      ...{ tv: to, collection, isSendOnly },
    })
    if (!result?.failure && pending.get(key) === adjustment) pending.delete(key)
  }
  const adjust = (choice: StagingChoice) => {
    const lastAdjustment = image ? pending.get(pendingKey(image, choice.tv)) : undefined
    setWaiting((list) => list.map((one) => (one === picked ? { ...one, choice, lastAdjustment } : one)))
  }

  const add = useCallback(
    (image: Artwork, tv: WindowTv | null) => setWaiting((list) => [...list, { image, tv, key: ++lastKey }]),
    [],
  )
  return {
    download: useCallback((image: Artwork) => add(image, null), [add]),
    send: useCallback(
      (image: Artwork, tv: WindowTv) => {
        // A file of the library has already been framed, so no dialog is needed.
        if (sendsOnly && image.isLocal) void deliver({ pictures: [{ image }], tv, isSendOnly: true })
        else add(image, tv)
      },
      [add, sendsOnly, deliver],
    ),
    dialogs: (
      <>
        <ImageStaging
          key={picked?.key}
          isOpen={image !== null && !choice}
          tv={tv}
          onlySaves={!tv}
          preferredCollectionId={preferredCollectionId}
          tempOnlyTvSend={isSendOnly}
          onSelectManual={adjust}
          onSelectAuto={(choice) => void process(choice, choice.tv)}
          onClose={close}
        />
        <CropAdjustModal
          isOpen={choice !== undefined}
          image={image}
          tv={choice?.tv}
          initialAdjustment={picked?.lastAdjustment}
          tempOnlyTvSend={isSendOnly}
          saveToCollection={Boolean(choice?.collection)}
          onSendOrSave={(adjustment, to) => choice && void process(choice, to, adjustment)}
          onClose={close}
        />
      </>
    ),
  }
}
