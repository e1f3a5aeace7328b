import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { SerialQueue } from '../../../shared/serialQueue'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import { withTvArtChangeUnderWay } from '../../tv/tvArtChangeUnderWay'
import type { WindowTv } from '../../window/savedTvs'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'
import { withoutFraming } from '../framing/pictureRecipes'
import {
  addToCollectionAndDeleteUnwantedCopies,
  type ChosenCollection,
} from './addToCollectionAndDeleteUnwantedCopies'
import { connectAndAwaitOrientation } from './connectAndAwaitOrientation'
import { announceSaveFailure } from './localCopies'
import { prepareImageForSend } from './prepareImageForSend'
import { processBatch, type BatchPicture } from './processBatch'
import { SendCard } from './sendCard'
import { sendFailureMessage } from '../../window/sendFailureMessage'
import { announceBatchResult, countOutcomes, type BatchResult, type Outcome } from './sendResults'

interface Batch {
  /** The TV that gets the pictures. Null if they are only saved. */
  tv: WindowTv | null
  /** The collection that the saved pictures are added to. Missing or null if they aren't added to any collection. */
  collection?: ChosenCollection | null
}

/** How long the card shows the result of a batch, in milliseconds. Tests make it shorter. */
export const batchReadingTimes = { done: 1200, failed: 5000 }

/**
 * One queue for each TV, and one (with the key null) for batches that are only saved. Batches for different TVs run at
 * the same time.
 */
const queues = new Map<TvKey | null, SerialQueue>()

/**
 * Fits artworks to the screen without asking the user how to crop them, saves them, and sends them if a TV is given.
 * Returns null if there are no artworks, or if the TV can't be reached at the start.
 */
export const sendOrSaveArtworks = ({ images, ...batch }: Batch & { images: readonly Artwork[] }) =>
  runAfterEarlierBatches(batch, images.map(toBatchPicture), async (pictures, card) => {
    const { tv } = batch
    if (!tv) return processBatch(pictures, null, card)
    try {
      const onConnecting = () => card.show({ currentStep: 'Connecting...' })
      return await processBatch(pictures, await connectAndAwaitOrientation(tv, { onConnecting }), card)
    } catch (error) {
      toast.error(sendFailureMessage(error, tv, 'send pictures'))
      return null
    }
  })

/**
 * Renders the photos of an import as the user has framed them, saves them, and sends them if a TV is given. The caller
 * must connect this TV first. The user can cancel this batch.
 */
export const sendOrSaveImportedPhotos = ({ photos, ...batch }: Batch & { photos: readonly BatchPicture[] }) =>
  runAfterEarlierBatches(batch, photos, (pictures, card) => {
    let isCancelled = false
    const onCancel = () => {
      isCancelled = true
      card.show({ onCancel: null })
    }
    card.show({ onCancel })
    return processBatch(pictures, batch.tv, card, () => isCancelled)
  })

function toBatchPicture(artwork: Artwork): BatchPicture {
  const image = withoutFraming(artwork)
  return {
    image,
    async make(orientation, tell) {
      const filePath = await prepareImageForSend(image, orientation, ({ phase }) => {
        if (phase === 'fitting') tell('Processing...')
      })
      return { filePath, artwork: image, mat: null }
    },
  }
}

/**
 * Runs a batch as soon as the earlier batches for the same TV are done. The batch continues if the user opens another
 * screen.
 */
async function runAfterEarlierBatches(
  { tv, collection = null }: Batch,
  pictures: readonly BatchPicture[],
  process: (pictures: readonly BatchPicture[], card: SendCard) => Promise<Outcome[] | null>,
): Promise<BatchResult | null> {
  if (pictures.length === 0) return null
  const queue = queues.get(tvKeyOf(tv)) ?? new SerialQueue()
  queues.set(tvKeyOf(tv), queue)
  if (queue.size > 0) toast('These pictures follow as soon as the others are done.')
  const run = async () => {
    const card = new SendCard('batch')
    const start = { isProcessing: true, currentStep: 'Starting...' }
    card.show({ ...start, totalImages: pictures.length, tvName: tv && tvNameOf(tv) })
    const outcomes = await (tv
      ? withTvArtChangeUnderWay(() => process(pictures, card))
      : process(pictures, card))
    if (!outcomes?.length) {
      card.close()
      return null
    }
    const result = countOutcomes(outcomes)
    const { savedImages, uploadCount, duplicateCount, failure, saveFailure } = result
    const isCollected = await addToCollectionAndDeleteUnwantedCopies(savedImages, collection)
    const arrived = tv ? uploadCount + duplicateCount : savedImages.length
    const error = arrived > 0 ? null : sendFailureMessage(failure, tv, 'send pictures')
    const end = { isProcessing: false, currentStep: 'Complete', onCancel: null }
    // The total on the card only counts the pictures that are on the TV, or that are saved if no TV was given.
    card.show({ ...end, totalImages: arrived, error, ...(tv && error !== null && { tvName: tvNameOf(tv) }) })
    announceBatchResult(result, { sentTo: tv, collectionName: isCollected ? collection?.name : null })
    if (saveFailure) announceSaveFailure(saveFailure, collection !== null)
    setTimeout(() => card.close(), error === null ? batchReadingTimes.done : batchReadingTimes.failed)
    return result
  }
  return withPageKeptOpen(() => queue.run(run))
}
