import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { SerialQueue } from '../../../shared/serialQueue'
import { reloadCollections } from '../../collections/reloadCollections'
import type { UserCollection } from '../../collections/userCollection'
import { withConnectionInUse } from '../../tv/connectionInUse'
import { tvNameOf } from '../../tv/sendTarget'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../window/store/appStore'
import { withWorkUnderWay } from '../../window/workUnderWay'
import { announceUnsaved, deleteUnwantedCopies } from './localCopies'
import { processBatch, type BatchResult } from './processBatch'
import { connectSendTarget } from './connectSendTarget'
import { SendCard } from './sendCard'
import { sendFailureMessage } from './sendFailureMessage'
import { announceBatchResult } from './sendResults'

interface BatchOptions {
  images: readonly Artwork[]
  /** Null if the pictures are only saved. */
  tv: WindowTv | null
  /** The collection that the saved pictures are added to. */
  collection?: Pick<UserCollection, 'id' | 'name'> | null
}

/** How long the card shows the result of a batch, in milliseconds. Tests make it shorter. */
export const batchReadingTimes = { done: 1200, failed: 5000 }

/** Batches run one after another, because the window has one progress card. */
const batches = new SerialQueue()

/**
 * Saves pictures, and sends them if a TV is given. A batch can take minutes, and continues if the user opens another
 * screen. Returns null if there are no pictures or the TV can't be reached.
 */
export async function runBatch({ images, tv, collection = null }: BatchOptions): Promise<BatchResult | null> {
  if (images.length === 0) return null
  if (batches.size > 0) toast('These pictures follow as soon as the others are done.')
  const run = async () => {
    await cardIsFree
    const { imageProgress } = appStore.getActions()
    SendCard.takeForBatch({ totalImages: images.length, tvName: tv && tvNameOf(tv) })
    const result = await (tv ? withConnectionInUse(() => send(images, tv)) : processBatch(images, null))
    if (!result) {
      imageProgress.reset()
      return null
    }

    await reloadCollections()
    const hasCollected = !collection || (await collect(result.savedImages, collection))
    if (hasCollected) await deleteUnwantedCopies(result.savedImages.map(({ localPath }) => localPath))
    const hasArrived = tv ? result.uploadCount + result.duplicateCount > 0 : result.successCount > 0
    const error = hasArrived ? null : sendFailureMessage(result.failure, tv, 'send pictures')
    const tvName = tv && error !== null ? tvNameOf(tv) : appStore.getState().imageProgress.tvName
    imageProgress.setProgress({ isProcessing: false, currentStep: 'Complete', error, tvName })
    announceBatchResult(result, { sentTo: tv, collectionName: collection?.name })
    if (result.saveFailure) announceUnsaved(result.saveFailure, collection !== null)
    cardIsFree = pause(error === null ? batchReadingTimes.done : batchReadingTimes.failed).then(() =>
      imageProgress.reset(),
    )
    return result
  }
  return withWorkUnderWay(() => batches.run(run))
}

/** Resolves when the card has shown the last result long enough. */
let cardIsFree: Promise<unknown> = Promise.resolve()

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

/** Returns null, after an error message, if the TV can't be reached. */
async function send(images: readonly Artwork[], tv: WindowTv): Promise<BatchResult | null> {
  const { setProgress } = appStore.getActions().imageProgress
  try {
    const onConnecting = () => setProgress({ currentStep: 'Connecting...' })
    return await processBatch(images, await connectSendTarget(tv, { onConnecting }))
  } catch (error) {
    toast.error(sendFailureMessage(error, tv, 'send pictures'))
    return null
  }
}

async function collect(imagesArray: Artwork[], { id, name }: Pick<UserCollection, 'id' | 'name'>) {
  if (imagesArray.length === 0) return true
  try {
    await appStore.getActions().userCollections.addImagesBulkThunk({ collectionId: id, imagesArray })
    return true
  } catch (error) {
    console.error('Failed to add saved images to their collection:', error)
    toast.error(`Saved images could not be added to ${name}`)
    return false
  }
}
