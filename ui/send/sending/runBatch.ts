import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { SerialQueue } from '../../../shared/serialQueue'
import { withConnectionInUse } from '../../tv/connectionInUse'
import { tvNameOf } from '../../tv/sendTarget'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../window/store/appStore'
import { withWorkUnderWay } from '../../window/workUnderWay'
import { withoutFraming } from '../framing/pictureRecipes'
import { collectSaved, type ChosenCollection } from './collectSaved'
import { connectSendTarget } from './connectSendTarget'
import { announceUnsaved } from './localCopies'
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

/** Batches run one after another, because the window has one progress card. */
const batches = new SerialQueue()

/**
 * Saves artworks, and sends them if a TV is given. They fill the screen. Returns null if there are no pictures or the TV
 * can't be reached.
 */
export const runBatch = ({ images, ...batch }: Batch & { images: readonly Artwork[] }) =>
  inTurn(batch, images.map(toBatchPicture), async (pictures) => {
    const { tv } = batch
    if (!tv) return processBatch(pictures, null)
    const { setProgress } = appStore.getActions().imageProgress
    try {
      const onConnecting = () => setProgress({ currentStep: 'Connecting...' })
      return await processBatch(pictures, await connectSendTarget(tv, { onConnecting }))
    } catch (error) {
      toast.error(sendFailureMessage(error, tv, 'send pictures'))
      return null
    }
  })

/** Does the same with the photos of an import, whose screen has already connected the TV. The user can cancel it. */
export const runImport = ({ photos, ...batch }: Batch & { photos: readonly BatchPicture[] }) =>
  inTurn(batch, photos, (pictures) => {
    const { setProgress } = appStore.getActions().imageProgress
    let isCancelled = false
    const onCancel = () => {
      isCancelled = true
      setProgress({ onCancel: null })
    }
    setProgress({ onCancel })
    return processBatch(pictures, batch.tv, () => isCancelled)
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

/** Runs a batch after those before it. A batch can take minutes, and continues if the user opens another screen. */
async function inTurn(
  { tv, collection = null }: Batch,
  pictures: readonly BatchPicture[],
  process: (pictures: readonly BatchPicture[]) => Promise<Outcome[] | null>,
): Promise<BatchResult | null> {
  if (pictures.length === 0) return null
  if (batches.size > 0) toast('These pictures follow as soon as the others are done.')
  const run = async () => {
    await cardIsFree
    const { setProgress } = appStore.getActions().imageProgress
    SendCard.showBatch({ totalImages: pictures.length, tvName: tv && tvNameOf(tv) })
    const outcomes = await (tv ? withConnectionInUse(() => process(pictures)) : process(pictures))
    if (!outcomes?.length) {
      SendCard.closeBatch()
      return null
    }
    const result = countOutcomes(outcomes)
    const { savedImages, uploadCount, duplicateCount, failure, saveFailure } = result
    const isCollected = await collectSaved(savedImages, collection)
    const arrived = tv ? uploadCount + duplicateCount : savedImages.length
    const error = arrived > 0 ? null : sendFailureMessage(failure, tv, 'send pictures')
    const tvName = tv && error !== null ? tvNameOf(tv) : appStore.getState().imageProgress.tvName
    const end = { isProcessing: false, currentStep: 'Complete', onCancel: null }
    // The card says "Sent to", so it only counts pictures that have arrived.
    setProgress({ ...end, totalImages: arrived, error, tvName })
    announceBatchResult(result, { sentTo: tv, collectionName: isCollected ? collection?.name : null })
    if (saveFailure) announceUnsaved(saveFailure, collection !== null)
    cardIsFree = pause(error === null ? batchReadingTimes.done : batchReadingTimes.failed).then(() =>
      SendCard.closeBatch(),
    )
    return result
  }
  return withWorkUnderWay(() => batches.run(run))
}

/** Resolves when the card has shown the last result long enough. */
let cardIsFree: Promise<unknown> = Promise.resolve()

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))
