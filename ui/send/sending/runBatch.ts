import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { SerialQueue } from '../../../shared/serialQueue'
import { reloadCollections } from '../../collections/reloadCollections'
import type { UserCollection } from '../../collections/userCollection'
import { withConnectionInUse } from '../../tv/connectionInUse'
import { ensureTvWithinReach } from '../../tv/ensureTvConnected'
import {
  couldNotConnectMessage,
  getSendTargetStatus,
  resolveUploadTv,
  tvNameOf,
  tvOrientationOr,
} from '../../tv/sendTarget'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../window/store/appStore'
import { toUserMessage } from '../../window/toUserMessage'
import { withWorkUnderWay } from '../../window/workUnderWay'
import { processBatch, type BatchResult } from './processBatch'
import { SendCard } from './sendCard'
import { announceBatchResult } from './sendResults'

interface BatchWish {
  images: readonly Artwork[]
  sendToTv?: boolean
  /** Gets the saved pictures. */
  collection?: Pick<UserCollection, 'id' | 'name'> | null
}

/** How long a finished batch stays on its card, in milliseconds. Tests read faster. */
export const batchReadingTimes = { done: 1200, failed: 5000 }

/** There is one card, and one connection. */
const batches = new SerialQueue()

/**
 * Saves pictures, and sends them to the chosen TV if they are to go there. It takes minutes: screens come and go
 * meanwhile, and the pictures reach their collection all the same. Null when it hasn't begun.
 */
export async function runBatch({
  images,
  sendToTv = false,
  collection = null,
}: BatchWish): Promise<BatchResult | null> {
  if (images.length === 0) return null
  const tvs = appStore.getState().tvManagement.selectedTVs
  if (sendToTv && tvs.length === 0) {
    toast.error('No TVs saved. Add a TV in Settings first.')
    return null
  }
  // Now, since somebody may choose another TV for the next picture while this batch waits for its turn.
  const chosen = sendToTv ? (await getSendTargetStatus(tvs)).tv : null
  if (batches.size > 0) toast('These pictures follow as soon as the others are done.')
  const run = async () => {
    await cardIsFree
    const { imageProgress } = appStore.getActions()
    SendCard.takeForBatch({ totalImages: images.length, tvName: chosen && tvNameOf(chosen) })
    const result = await withConnectionInUse(async () => {
      const tv = chosen ? await connect(chosen) : await connectedTv(tvs)
      if (chosen && !tv) return null
      const mode = appStore.getState().orientationMode.value
      const orientation = chosen ? tvOrientationOr(tv, mode) : mode
      imageProgress.setProgress({ orientation })
      return processBatch({ images, orientation, tv, sendToTv })
    })
    if (!result) {
      imageProgress.reset()
      return null
    }

    await reloadCollections()
    if (collection) await collect(result.savedImages, collection)
    const hasArrived = sendToTv ? result.uploadCount + result.duplicateCount > 0 : result.successCount > 0
    const error = hasArrived ? null : toUserMessage(result.failure, '')
    const tvName = chosen && error !== null ? tvNameOf(chosen) : appStore.getState().imageProgress.tvName
    imageProgress.setProgress({ isProcessing: false, currentStep: 'Complete', error, tvName })
    announceBatchResult(result, { sentTo: chosen, collectionName: collection?.name })
    cardIsFree = pause(error === null ? batchReadingTimes.done : batchReadingTimes.failed).then(() =>
      imageProgress.reset(),
    )
    return result
  }
  return withWorkUnderWay(() => batches.run(run))
}

/** Until then the last batch is still being read. */
let cardIsFree: Promise<unknown> = Promise.resolve()

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

async function connect(chosen: WindowTv): Promise<WindowTv | null> {
  const { setProgress } = appStore.getActions().imageProgress
  const { tv, error } = await ensureTvWithinReach([chosen], {
    onWaiting: (currentStep) => setProgress({ currentStep }),
    onConnecting: () => setProgress({ currentStep: 'Connecting...' }),
  })
  if (error) toast.error(couldNotConnectMessage(tv))
  return error ? null : tv
}

/** The TV that pictures which are only saved go to as well. */
async function connectedTv(tvs: readonly WindowTv[]): Promise<WindowTv | null> {
  if (tvs.length === 0) return null
  const { status } = await getSendTargetStatus(tvs)
  return status?.state === 'authorized' ? resolveUploadTv(tvs) : null
}

async function collect(imagesArray: Artwork[], { id, name }: Pick<UserCollection, 'id' | 'name'>) {
  if (imagesArray.length === 0) return
  try {
    await appStore.getActions().userCollections.addImagesBulkThunk({ collectionId: id, imagesArray })
  } catch (error) {
    console.error('Failed to add saved images to their collection:', error)
    toast.error(`Saved images could not be added to ${name}`)
  }
}
