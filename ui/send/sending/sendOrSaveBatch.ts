import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { SerialQueue } from '../../../shared/serialQueue'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import { withConnectionInUse } from '../../tv/connectionInUse'
import type { WindowTv } from '../../window/savedTvs'
import { withWorkUnderWay } from '../../window/workUnderWay'
import { withoutFraming } from '../framing/pictureRecipes'
import { addSavedToCollection, type ChosenCollection } from './addSavedToCollection'
import { connectAndAwaitOrientation } from './connectAndAwaitOrientation'
import { announceSaveFailure } from './localCopies'
import { normalizeArtItem } from './normalizeArtItem'
import { prepareImageForSend } from './prepareImageForSend'
import { processBatch, type BatchPicture } from './processBatch'
import { SendCard } from './sendCard'
import { sendFailureMessage } from './sendFailureMessage'
import { announceBatchResult, countOutcomes, type BatchResult, type Outcome } from './sendResults'

interface Batch {
  /** Null if the pictures are only saved. */
  tv: WindowTv | null
  /** The collection that the saved pictures are added to. */
  collection?: ChosenCollection | null
}

/** How long the card shows the result of a batch, in milliseconds. Tests make it shorter. */
export const batchReadingTimes = { done: 1200, failed: 5000 }

/** The batches for each TV, and those that are only saved under null. Only batches in the same queue wait for each other. */
const queues = new Map<TvKey | null, SerialQueue>()

/**
 * Saves artworks, and sends them if a TV is given. They fill the screen. Returns null if there are no pictures or the TV
 * can't be reached.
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

/** Does the same with the photos of an import, whose screen has already connected the TV. The user can cancel it. */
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
  const image = normalizeArtItem(withoutFraming(artwork))
  return {
    image,
    async make(orientation, tell) {
      const filePath = await prepareImageForSend(image, orientation, ({ phase }) =>
        tell(phase === 'fetching' ? 'Downloading...' : 'Processing...'),
      )
      return { filePath, artwork: image, mat: null }
    },
  }
}

/**
 * Runs a batch after those before it in the same queue. A batch can take minutes, and continues if the user opens another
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
    const outcomes = await (tv ? withConnectionInUse(() => process(pictures, card)) : process(pictures, card))
    if (!outcomes?.length) {
      card.close()
      return null
    }
    const result = countOutcomes(outcomes)
    const { savedImages, uploadCount, duplicateCount, failure, saveFailure } = result
    const isCollected = await addSavedToCollection(savedImages, collection)
    const arrived = tv ? uploadCount + duplicateCount : savedImages.length
    const error = arrived > 0 ? null : sendFailureMessage(failure, tv, 'send pictures')
    const end = { isProcessing: false, currentStep: 'Complete', onCancel: null }
    // The card says "Sent to", so it only counts pictures that have arrived.
    card.show({ ...end, totalImages: arrived, error, ...(tv && error !== null && { tvName: tvNameOf(tv) }) })
    announceBatchResult(result, { sentTo: tv, collectionName: isCollected ? collection?.name : null })
    if (saveFailure) announceSaveFailure(saveFailure, collection !== null)
    setTimeout(() => card.close(), error === null ? batchReadingTimes.done : batchReadingTimes.failed)
    return result
  }
  return withWorkUnderWay(() => queue.run(run))
}
