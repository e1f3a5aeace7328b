import { createElement } from 'react'
import { Info, Monitor } from 'lucide-react'
import toast from 'react-hot-toast'
import type { WallSendResult } from '../../../shared/bridge/scenesAndWalls'
import type { UploadResult } from '../../../shared/bridge/sending'
import type { TvKey } from '../../../shared/tvKeys'
import { tvNameOf, type NamedTv } from '../../tv/sendTarget'
import type { BatchResult } from './processBatch'
import { sendFailureMessage } from './sendFailureMessage'

interface SentUpload extends Partial<UploadResult> {
  tv: NamedTv
  /** True if a card has already shown the result. */
  announcedOnCard?: boolean
}

export function announceSendResults(uploads: readonly SentUpload[]): void {
  for (const { tv, skippedDuplicate, announcedOnCard } of uploads) {
    if (announcedOnCard) continue
    if (skippedDuplicate) toast(`Already on ${tvNameOf(tv)}`, { icon: createElement(Monitor) })
    else toast.success(`Sent to ${tvNameOf(tv)}`)
  }
}

/** Shows a message that a wall's TVs got their pictures, or which TVs didn't. Returns whether all TVs got them. */
export function announceWallResults(
  results: readonly WallSendResult[],
  nameOf: (tvKey: TvKey) => string,
): boolean {
  const failed = results.filter(({ success }) => !success)
  const areAllThere = results.length > 0 && failed.length === 0
  if (areAllThere) toast.success(results.length === 1 ? 'Sent' : `Sent to ${results.length} TVs`)
  else if (failed.length > 0) {
    toast.error(`Couldn't send to ${failed.map(({ tvKey }) => nameOf(tvKey)).join(', ')}`)
  }
  // There are no results if all TVs were removed from the wall in the meantime.
  else toast.error(sendFailureMessage(null, null, 'send to wall'))
  return areAllThere
}

interface BatchEnd {
  /** Null for pictures that were only saved. */
  sentTo: NamedTv | null
  collectionName?: string | null
}

const images = (count: number) => `${count} ${count === 1 ? 'image' : 'images'}`

function announceFailed(count: number, total: number, what: string) {
  const which = total === 1 ? 'The image' : `${count} of ${images(total)}`
  if (count > 0) toast.error(`${which} couldn't be ${what}`)
}

/** Shows how many images couldn't be sent. Shows nothing if all were sent. */
export const announceMissingOnTv = (count: number, total: number, tv: NamedTv) =>
  announceFailed(count, total, `sent to ${tvNameOf(tv)}`)

/**
 * Shows how many images of a batch were sent, were already on the TV, or failed. The number of saved images is shown
 * only if none of them is on a TV.
 */
export function announceBatchResult(result: BatchResult, { sentTo, collectionName }: BatchEnd): void {
  const { successCount, uploadCount, duplicateCount, totalImages } = result
  const tellSaved = () => {
    const place = collectionName ? ` to ${collectionName}` : ''
    if (successCount > 0) toast.success(`${images(successCount)} saved${place}`)
  }
  if (!sentTo) {
    tellSaved()
    return announceFailed(totalImages - successCount, totalImages, 'saved')
  }

  const tvName = tvNameOf(sentTo)
  const arrived = uploadCount + duplicateCount
  if (uploadCount > 0) toast.success(`${images(uploadCount)} sent to ${tvName}`)
  if (duplicateCount > 0) {
    const are = duplicateCount === 1 ? 'is' : 'are'
    toast(`${images(duplicateCount)} ${are} already on ${tvName}`, { icon: createElement(Info) })
  }
  if (arrived === 0) tellSaved()
  announceMissingOnTv(totalImages - arrived, totalImages, sentTo)
}
