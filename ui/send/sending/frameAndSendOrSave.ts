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
import { addSavedToCollection, type ChosenCollection } from './addSavedToCollection'
import { savePicture, saveAndSendPicture, sendPicture } from './saveAndSendPicture'
import { announceSaveFailure } from './localCopies'
import type { SendCard } from './sendCard'
import { sendFailureMessage } from './sendFailureMessage'
import { announceCounts, announceSendResults, type Outcome } from './sendResults'
import { sendPreparedImage } from './singleSend'
import { deleteTempPictureOnceHidden } from './deleteTempPictureOnceHidden'

export interface PictureJob {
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
export const frameAndSendOrSave = (order: PictureJob, card: SendCard): Promise<boolean> =>
  withWorkUnderWay(async () => {
    const { tv, collection } = order
    let made: Rendered
    try {
      made = await makePanelFile(order, card)
    } catch (error) {
      console.error('Failed to process image:', error)
      toast.error(sendFailureMessage(error, null, 'frame picture'))
      return false
    }
    const { saved, upload, failure, saveFailure } = await sendOrSave(order, made, card)
    void deleteTempPictureOnceHidden(made.filePath)
    card.close()
    if (failure) {
      console.error('Failed to save or send a picture:', failure)
      toast.error(sendFailureMessage(failure, tv, tv ? 'send picture' : 'frame picture'))
    }
    if (saveFailure && upload) announceSaveFailure(saveFailure, collection !== null)
    if (saved && (await addSavedToCollection([saved], collection)) && (collection || !tv)) {
      announceCounts('saved', { done: 1, place: collection?.name, isSingle: true })
    }
    return !failure
  })

function makePanelFile({ image, adjustment, tv }: PictureJob, card: SendCard): Promise<Rendered> {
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

function sendOrSave(
  { image, tv, isSendOnly = false }: PictureJob,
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
