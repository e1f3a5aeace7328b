import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { tvNameOf } from '../../../shared/tvName'
import { tvOrientationOr } from '../../tv/tvOrientation'
import { thumbnailUrlOf } from '../../window/imageUrls'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../appStore'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'
import type { ImageAdjustment } from '../framing/adjustment'
import { renderAdjusted, renderAutomatically, type Rendered } from '../framing/renderPicture'
import {
  addToCollectionAndDeleteUnwantedCopies,
  type ChosenCollection,
} from './addToCollectionAndDeleteUnwantedCopies'
import { savePicture, saveAndSendPicture, sendPicture } from './saveAndSendPicture'
import { announceSaveFailure } from './localCopies'
import type { SendCard } from './sendCard'
import { sendFailureMessage } from '../../window/sendFailureMessage'
import { announceCounts, announceSendResults, type Outcome } from './sendResults'
import { sendPreparedImage } from './singleSend'
import { deleteTempPictureOnceHidden } from './deleteTempPictureOnceHidden'

export interface PictureJob {
  image: Artwork
  /** How the user has framed the picture. Without it, the picture is framed automatically. */
  adjustment?: ImageAdjustment | null
  /** The TV that gets the picture. The caller must connect this TV first. Null if the picture is only saved. */
  tv: WindowTv | null
  /** The collection that the saved picture is added to. Null if the picture is added to no collection. */
  collection: ChosenCollection | null
  /** True if the picture is sent without being saved on this computer. */
  isSendOnly?: boolean
}

/**
 * Frames one picture, and sends it to a TV or only saves it. A card shows the progress and messages show the result, so
 * the caller needn't wait for the result. Returns true if the picture is on the TV, or if it is saved and no TV was
 * given. Never throws.
 */
export const frameAndSendOrSave = (job: PictureJob, card: SendCard): Promise<boolean> =>
  withPageKeptOpen(async () => {
    const { tv, collection } = job
    let rendered: Rendered
    try {
      rendered = await makePanelFile(job, card)
    } catch (error) {
      console.error('Failed to process image:', error)
      toast.error(sendFailureMessage(error, null, 'frame picture'))
      return false
    }
    const { saved, upload, failure, saveFailure } = await sendOrSave(job, rendered, card)
    void deleteTempPictureOnceHidden(rendered.filePath)
    card.close()
    if (failure) {
      console.error('Failed to save or send a picture:', failure)
      toast.error(sendFailureMessage(failure, tv, tv ? 'send picture' : 'frame picture'))
    }
    if (saveFailure && upload) announceSaveFailure(saveFailure, collection !== null)
    if (saved && (await addToCollectionAndDeleteUnwantedCopies([saved], collection)) && (collection || !tv)) {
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
    previewUrl: thumbnailUrlOf(image),
    orientation,
  })
  return adjustment ? renderAdjusted(image, adjustment, orientation) : renderAutomatically(image, orientation)
}

function sendOrSave(
  { image, tv, isSendOnly = false }: PictureJob,
  rendered: Rendered,
  card: SendCard,
): Promise<Outcome> {
  if (!tv) return savePicture(rendered, image)
  const upload = async ({ filePath, artwork }: Rendered) => {
    const { uploads } = await sendPreparedImage({ imagePath: filePath, artwork, tv }, card)
    announceSendResults(uploads)
    return uploads[0]
  }
  return isSendOnly ? sendPicture(rendered, upload) : saveAndSendPicture(rendered, image, upload)
}
