import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import type { UploadResult } from '../../../shared/bridge/sending'
import { appStore } from '../../appStore'
import { currentRecordOf } from '../../tv/currentRecordOf'
import { imageCountText } from '../../../shared/imageCountText'
import { tvNameOf } from '../../../shared/tvName'
import type { WindowTv } from '../../window/savedTvs'
import { sendFailureMessage } from '../../window/sendFailureMessage'
import { isDialogOpen } from '../../parts/isDialogOpen'
import { readingMs } from '../../parts/readingMs'
import { queueShowOnTvQuestion } from './cards/queueShowOnTvQuestion'
import type { CollectionAdditions } from './collectionAdditions'
import type { Delivery } from './delivery'
import { announceSaveFailureIfCopyWanted, deleteSentCopiesUnlessKept } from './localCopies'
import type { SendCard } from './cards/sendCard'
import {
  announceBatchResult,
  announceCounts,
  announceSentOrAlreadyThere,
  countOutcomes,
  type BatchResult,
  type Outcome,
} from './sendResults'

/** How long the card shows each message, in milliseconds. Tests make it shorter. */
export const readingTimes = {
  finishing: 250,
  beforeQuestion: 360,
  withoutQuestion: 1100,
  batchDone: 1200,
  batchFailed: (reason: string) => Math.max(5000, readingMs(reason)),
}

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

/**
 * Shows on the card that a single picture has arrived, then asks whether the TV should show it now. Doesn't wait for the
 * user's answer. Doesn't ask if the TV hasn't returned an id for the picture. `isSeen` is true if the user could see on a
 * card that the picture has arrived.
 */
export async function showSentAndAskToShowOnTv(
  upload: UploadResult,
  tv: WindowTv,
  card: SendCard,
): Promise<{ isSeen: boolean }> {
  const { content_id: contentId, category_id: categoryId, version, skippedDuplicate: alreadyThere } = upload
  card.update({ currentStep: 'Finishing...' })
  await pause(readingTimes.finishing)
  card.update({ isProcessing: false, alreadyThere })
  await pause(contentId ? readingTimes.beforeQuestion : readingTimes.withoutQuestion)
  const isSeen = card.isShown && !isDialogOpen()
  if (!contentId) return { isSeen }
  const question = { tv, contentId, categoryId, version, alreadyThere }
  const state = queueShowOnTvQuestion({ ...question, ...card.preview })
  return { isSeen: isSeen || state === 'visible' }
}

/**
 * Waits until the saved pictures are in their collection, then deletes the local copies that the user doesn't want to
 * keep. Returns false if some pictures couldn't be added.
 */
async function finishAdditionsAndDeleteCopies(
  saved: readonly Artwork[],
  additions: CollectionAdditions,
): Promise<boolean> {
  const areCollected = await additions.finishOrShowError(saved.length)
  if (areCollected) await deleteSentCopiesUnlessKept(saved)
  return areCollected
}

/** Tells the user what became of a single picture. */
export async function finishPictureAndShowResult(
  { pictures, tv: chosenTv, collection = null }: Delivery,
  outcomes: readonly Outcome[],
  card: SendCard,
  additions: CollectionAdditions,
): Promise<BatchResult> {
  const { upload, saved, failure, saveFailure, isFramed, isOnCard } = outcomes[0]!
  const { framing = 'fitted' } = pictures[0]!
  const tv = chosenTv && currentRecordOf(chosenTv)
  card.close()
  if (upload && !isOnCard) announceSentOrAlreadyThere(tv!, upload)
  if (failure) {
    const attempt = framing === 'finished' ? 'send collage' : 'send picture'
    const isSend = tv && (isFramed || framing === 'fitted')
    toast.error(withTvNamed(sendFailureMessage(failure, tv, isSend ? attempt : 'frame picture'), tv))
  }
  if (saveFailure && upload) announceSaveFailureIfCopyWanted(saveFailure, collection !== null)
  if (saved && (await finishAdditionsAndDeleteCopies([saved], additions)) && (collection || !tv)) {
    announceCounts('saved', { done: 1, place: additions.collectionName(), isSingle: true })
  }
  return countOutcomes(outcomes)
}

/**
 * Replaces "your TV" or "the TV" by the TV's name if several TVs are saved, so that the user knows which TV is meant:
 * other pictures may have been sent to other TVs since, and the failed send's card is closed already.
 */
function withTvNamed(message: string, tv: WindowTv | null): string {
  const hasSeveral = appStore.getState().tvManagement.selectedTVs.length > 1
  return tv && hasSeveral ? message.replace(/\b(your|the) TV\b/i, () => tvNameOf(tv)) : message
}

/**
 * Waits until a batch's pictures are in their collection, and then tells the user how many were sent or saved. Deletes
 * local copies that the user doesn't want.
 */
export async function finishBatchAndShowResult(
  { tv: chosenTv, collection = null }: Delivery,
  outcomes: readonly Outcome[],
  card: SendCard,
  additions: CollectionAdditions,
): Promise<BatchResult> {
  const tv = chosenTv && currentRecordOf(chosenTv)
  const result = countOutcomes(outcomes)
  const { savedImages, uploadCount, duplicateCount, totalImages, failure, saveFailure } = result
  const areCollected = await finishAdditionsAndDeleteCopies(savedImages, additions)
  const arrived = tv ? uploadCount + duplicateCount : savedImages.length
  const isComplete = arrived === totalImages && areCollected
  const missing =
    arrived > 0 && arrived < totalImages ? `${imageCountText(totalImages - arrived)} failed` : ''
  const error = isComplete ? null : sendFailureMessage(failure, tv, 'send pictures') || missing
  card.update({
    isProcessing: false,
    onCancel: null,
    // The finished card doesn't count pictures that have failed or were cancelled.
    totalImages: arrived,
    alreadyThere: uploadCount === 0 && duplicateCount > 0,
    error,
    heading: isComplete || arrived === 0 ? null : `${arrived} of ${totalImages} ${tv ? 'sent to' : 'saved'}`,
    tv,
  })
  announceBatchResult(result, {
    sentTo: tv,
    collectionName: areCollected ? additions.collectionName() : null,
  })
  if (saveFailure) announceSaveFailureIfCopyWanted(saveFailure, collection !== null)
  setTimeout(() => card.close(), error === null ? readingTimes.batchDone : readingTimes.batchFailed(error))
  return result
}
