import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { tvNameOf } from '../../../shared/tvName'
import { tvOrientationOr } from '../../tv/sendTarget'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../store/appStore'
import { withWorkUnderWay } from '../../window/workUnderWay'
import type { ImageAdjustment } from '../framing/adjustment'
import { artPreviewUrl } from '../framing/artPreviewUrl'
import { renderAdjusted, renderAutomatically, type Rendered } from '../framing/crop/renderAdjusted'
import { collectSaved, type ChosenCollection } from './collectSaved'
import { savePicture, saveAndSendPicture, sendPicture } from './delivery'
import { announceUnsaved } from './localCopies'
import type { SendCard } from './sendCard'
import { sendFailureMessage } from './sendFailureMessage'
import { announce, announceSendResults, type Outcome } from './sendResults'
import { sendPreparedImage } from './singleSend'
import { deleteTemporaryPicture } from './temporaryPictures'

export interface PictureOrder {
  image: Artwork
  /** How the user has framed the picture. Without it, the picture is framed automatically. */
  adjustment?: ImageAdjustment | null
  /** The connected TV that gets the picture. Null if the picture is only saved. */
  tv: WindowTv | null
  /** The collection that the saved picture is added to. */
  collection: ChosenCollection | null
  /** The picture is sent without being saved on this computer. */
  isSendOnly?: boolean
}

/**
 * Makes one picture, and saves or sends it. The user can do other things meanwhile: the card shows the progress, and
 * messages show the result. Returns whether the picture is on its TV, or saved if there is none. Never throws.
 */
export const processPicture = (order: PictureOrder, card: SendCard): Promise<boolean> =>
  withWorkUnderWay(async () => {
    const { tv, collection } = order
    let made: Rendered
    try {
      made = await make(order, card)
    } catch (error) {
      console.error('Failed to process image:', error)
      toast.error(sendFailureMessage(error, null, 'frame picture'))
      return false
    }
    const { saved, upload, failure, saveFailure } = await deliver(order, made, card)
    void deleteTemporaryPicture(made.filePath)
    card.close()
    if (failure) {
      console.error('Failed to save or send a picture:', failure)
      toast.error(sendFailureMessage(failure, tv, tv ? 'send picture' : 'frame picture'))
    }
    if (saveFailure && upload) announceUnsaved(saveFailure, collection !== null)
    if (saved && (await collectSaved([saved], collection)) && (collection || !tv)) {
      announce('saved', { done: 1, place: collection?.name, isSingle: true })
    }
    return !failure
  })

function make({ image, adjustment, tv }: PictureOrder, card: SendCard): Promise<Rendered> {
  const orientation =
    adjustment?.orientationMode ?? tvOrientationOr(tv, appStore.getState().orientationMode.value)
  card.show({
    isProcessing: true,
    currentImage: 1,
    currentStep: image.isLocal ? 'Preparing image...' : 'Downloading image...',
    tvName: tv && tvNameOf(tv),
    previewUrl: artPreviewUrl(image),
    orientation,
  })
  return adjustment ? renderAdjusted(image, adjustment, orientation) : renderAutomatically(image, orientation)
}

function deliver(
  { image, tv, isSendOnly = false }: PictureOrder,
  made: Rendered,
  card: SendCard,
): Promise<Outcome> {
  if (!tv) return savePicture(made, image)
  const upload = async ({ filePath, artwork }: Rendered) => {
    const { uploads } = await sendPreparedImage({ imagePath: filePath, artwork, tv }, card)
    announceSendResults(uploads)
    return uploads[0]
  }
  return isSendOnly ? sendPicture(made, upload) : saveAndSendPicture(made, image, upload)
}
