import { createElement } from 'react'
import { Info, Monitor } from 'lucide-react'
import toast from 'react-hot-toast'
import type { UploadResult } from '../../../shared/bridge/sending'
import { tvNameOf, type NamedTv } from '../../tv/sendTarget'
import type { BatchResult } from './processBatch'

interface SentUpload extends Partial<UploadResult> {
  tv: NamedTv
  /** The user has read the result on a card. */
  announcedOnCard?: boolean
}

export function announceSendResults(uploads: readonly SentUpload[]): void {
  for (const { tv, skippedDuplicate, announcedOnCard } of uploads) {
    if (announcedOnCard) continue
    if (skippedDuplicate) toast(`Already on ${tvNameOf(tv)}`, { icon: createElement(Monitor) })
    else toast.success(`Sent to ${tvNameOf(tv)}`)
  }
}

interface BatchEnd {
  /** Null for a batch that was only to be saved. */
  sentTo: NamedTv | null
  collectionName?: string | null
}

const images = (count: number) => `${count} ${count === 1 ? 'image' : 'images'}`

function announceFailed(count: number, total: number, what: string) {
  const which = total === 1 ? 'The image' : `${count} of ${images(total)}`
  if (count > 0) toast.error(`${which} couldn't be ${what}`)
}

/** Says how many images of a series aren't on their TV. */
export const announceMissingOnTv = (count: number, total: number, tv: NamedTv) =>
  announceFailed(count, total, `sent to ${tvNameOf(tv)}`)

/** Says what has become of a batch: also what failed, and never that 0 images have arrived. */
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
