import toast from 'react-hot-toast'
import type { UploadResult } from '../../../shared/bridge/sending'
import { savedRecordOf } from '../../tv/savedRecordOf'
import type { WindowTv } from '../../window/savedTvs'
import { sendFailureMessage } from '../../window/sendFailureMessage'
import { addToCollectionAndDeleteUnwantedCopies } from './addToCollectionAndDeleteUnwantedCopies'
import { askToShowOnTv, isDialogOpen } from './askToShowOnTv'
import type { Delivery } from './deliver'
import { announceSaveFailure } from './localCopies'
import type { SendCard } from './sendCard'
import {
  announceBatchResult,
  announceCounts,
  announceSendResult,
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
  batchFailed: 5000,
}

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

/**
 * Shows on the card that a single picture has arrived, then asks whether the TV should show it now. Doesn't ask if the
 * TV hasn't returned an id for the picture. Returns true if the user could see on a card that the picture has arrived.
 */
export async function showArrival(upload: UploadResult, tv: WindowTv, card: SendCard): Promise<boolean> {
  const { content_id: contentId, category_id: categoryId, version, skippedDuplicate: alreadyThere } = upload
  card.show({ currentStep: 'Finishing...' })
  await pause(readingTimes.finishing)
  card.show({ isProcessing: false, currentStep: 'Complete!', alreadyThere })
  await pause(contentId ? readingTimes.beforeQuestion : readingTimes.withoutQuestion)
  const isSeen = card.isShown && !isDialogOpen()
  if (!contentId) return isSeen
  const question = { tv, contentId, categoryId, version, alreadyThere }
  return askToShowOnTv({ ...question, ...card.preview }) || isSeen
}

/** Tells the user what became of a single picture, and adds the saved picture to its collection. */
export async function reportPicture(
  { pictures, tv: chosenTv, collection = null }: Delivery,
  outcomes: readonly Outcome[],
  card: SendCard,
): Promise<BatchResult> {
  const { upload, saved, failure, saveFailure, isFramed, isOnCard } = outcomes[0]!
  const { framing = 'fitted' } = pictures[0]!
  const tv = chosenTv && savedRecordOf(chosenTv)
  card.close()
  if (upload && !isOnCard) announceSendResult(tv!, upload)
  if (failure) {
    const attempt = framing === 'finished' ? 'send collage' : 'send picture'
    const isSend = tv && (isFramed || framing === 'fitted')
    toast.error(sendFailureMessage(failure, tv, isSend ? attempt : 'frame picture'))
  }
  if (saveFailure && upload) announceSaveFailure(saveFailure, collection !== null)
  if (saved && (await addToCollectionAndDeleteUnwantedCopies([saved], collection)) && (collection || !tv)) {
    announceCounts('saved', { done: 1, place: collection?.name, isSingle: true })
  }
  return countOutcomes(outcomes)
}

/** Adds the saved pictures of a batch to their collection, and tells the user how many pictures have arrived. */
export async function reportBatch(
  { tv: chosenTv, collection = null }: Delivery,
  outcomes: readonly Outcome[],
  card: SendCard,
): Promise<BatchResult> {
  const tv = chosenTv && savedRecordOf(chosenTv)
  const result = countOutcomes(outcomes)
  const { savedImages, uploadCount, duplicateCount, failure, saveFailure } = result
  const isCollected = await addToCollectionAndDeleteUnwantedCopies(savedImages, collection)
  const arrived = tv ? uploadCount + duplicateCount : savedImages.length
  const error = arrived > 0 ? null : sendFailureMessage(failure, tv, 'send pictures')
  const end = { isProcessing: false, currentStep: 'Complete', onCancel: null }
  // The total on the card only counts the pictures that are on the TV, or that are saved if no TV was given.
  card.show({ ...end, totalImages: arrived, error, ...(tv && error !== null && { tv }) })
  announceBatchResult(result, { sentTo: tv, collectionName: isCollected ? collection?.name : null })
  if (saveFailure) announceSaveFailure(saveFailure, collection !== null)
  setTimeout(() => card.close(), error === null ? readingTimes.batchDone : readingTimes.batchFailed)
  return result
}
