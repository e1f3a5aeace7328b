import { createElement } from 'react'
import { Info, Monitor } from 'lucide-react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import type { WallSendResult } from '../../../shared/bridge/scenesAndWalls'
import type { UploadResult } from '../../../shared/bridge/sending'
import type { TvKey } from '../../../shared/tvKeys'
import { type NamedTv, tvNameOf } from '../../../shared/tvName'
import { imageCountText } from '../../../shared/imageCountText'
import { sendFailureMessage } from '../../window/sendFailureMessage'

/** What became of one picture that should be saved, sent, or both. */
export interface Outcome {
  /** True if the file for the TV's panel could be made. */
  isFramed?: boolean
  /** The record of the saved file. Missing if the picture wasn't saved. */
  saved?: Artwork
  /** Set if the picture was sent, or if the TV already had it. */
  upload?: UploadResult
  /** True if a card has already told the user that the picture was sent. */
  isOnCard?: boolean
  /** Why the picture couldn't be made or sent. For a picture that is only saved: why it couldn't be saved. */
  failure?: unknown
  /** Why the picture couldn't be saved on this computer before it was sent. It may be on the TV nevertheless. */
  saveFailure?: unknown
}

export interface BatchResult {
  /** How many pictures were saved in the library. */
  successCount: number
  /** How many pictures were uploaded to the TV. */
  uploadCount: number
  /** How many pictures the TV already had. */
  duplicateCount: number
  savedImages: Artwork[]
  totalImages: number
  /** The error of the last picture that failed. */
  failure: unknown
  /** The error of the last picture that was sent but couldn't be saved. */
  saveFailure: unknown
}

export function countOutcomes(outcomes: readonly Outcome[]): BatchResult {
  const savedImages = outcomes.flatMap(({ saved }) => saved ?? [])
  const uploads = outcomes.flatMap(({ upload }) => upload ?? [])
  const duplicateCount = uploads.filter(({ skippedDuplicate }) => skippedDuplicate).length
  return {
    successCount: savedImages.length,
    uploadCount: uploads.length - duplicateCount,
    duplicateCount,
    savedImages,
    totalImages: outcomes.length,
    failure: outcomes.findLast(({ failure }) => failure)?.failure ?? null,
    saveFailure: outcomes.findLast(({ upload, saveFailure }) => upload && saveFailure)?.saveFailure ?? null,
  }
}

interface Sentences {
  done(count: number | null, place: string | null): string
  alreadyThere?(count: number | null, place: string | null): string
  failed(which: string, place: string | null): string
}

/**
 * The messages about pictures that were sent, saved or added to a collection. `count` is null if the user has chosen a
 * single picture, because the message then needs no number. `place` is the name of a TV or collection.
 */
const sentences: Record<'sent' | 'saved', Sentences> = {
  sent: {
    done: (count, place) => (count ? `${imageCountText(count)} sent to ${place}` : `Sent to ${place}`),
    alreadyThere: (count, place) =>
      count
        ? `${imageCountText(count)} ${count === 1 ? 'is' : 'are'} already on ${place}`
        : `Already on ${place}`,
    failed: (which, place) => `${which} couldn't be sent to ${place}`,
  },
  saved: {
    done(count, place) {
      if (!count && !place) return 'Image saved successfully'
      return `${count ? imageCountText(count) : 'Image'} saved${place ? ` to ${place}` : ''}`
    },
    failed: (which) => `${which} couldn't be saved`,
  },
}

interface Counts {
  done?: number
  alreadyThere?: number
  failed?: number
  /** The name of the TV or collection. */
  place?: string | null
  /** True if the user has chosen a single picture. */
  isSingle?: boolean
}

/**
 * Shows a message for each count that isn't 0, such as "2 images sent to Hall". Each picture must be in exactly one of
 * the counts.
 */
export function announceCounts(
  what: keyof typeof sentences,
  { done = 0, alreadyThere = 0, failed = 0, place = null, isSingle = false }: Counts,
): void {
  const texts = sentences[what]
  const counted = (count: number) => (isSingle ? null : count)
  if (done > 0) toast.success(texts.done(counted(done), place))
  if (alreadyThere > 0 && texts.alreadyThere) {
    const icon = createElement(what === 'sent' && isSingle ? Monitor : Info)
    toast(texts.alreadyThere(counted(alreadyThere), place), { icon })
  }
  if (failed > 0) {
    const total = done + alreadyThere + failed
    toast.error(texts.failed(total === 1 ? 'The image' : `${failed} of ${imageCountText(total)}`, place))
  }
}

/** Shows the message that a single picture was sent to the TV, or that the TV already had it. */
export function announceSentOrAlreadyThere(
  tv: NamedTv,
  { skippedDuplicate }: Pick<UploadResult, 'skippedDuplicate'>,
) {
  const count = skippedDuplicate ? { alreadyThere: 1 } : { done: 1 }
  announceCounts('sent', { ...count, place: tvNameOf(tv), isSingle: true })
}

/** The message for a batch that was interrupted. `sentTo` is null if the pictures were only to be saved. */
export const interruptedBatchText = (sentTo: NamedTv | null): string =>
  sentTo
    ? `Sending images to ${tvNameOf(sentTo)} was interrupted. Send them again to add the missing ones.`
    : 'Saving images was interrupted. Save them again to add the missing ones.'

interface BatchEnd {
  /** The TV for which the batch was made. Null if the pictures were only saved. */
  sentTo: NamedTv | null
  /** The name of the collection that the saved pictures are in. Missing or null if they aren't in any collection. */
  collectionName?: string | null
}

/**
 * Shows how many images of a batch were sent, were already on the TV, or failed. The number of saved images is only
 * shown if none of the images has arrived on a TV.
 */
export function announceBatchResult(result: BatchResult, { sentTo, collectionName }: BatchEnd): void {
  const { successCount, uploadCount, duplicateCount, totalImages } = result
  const arrived = uploadCount + duplicateCount
  if (arrived === 0) {
    const failed = sentTo ? 0 : totalImages - successCount
    announceCounts('saved', { done: successCount, failed, place: collectionName })
  }
  if (sentTo) {
    const failed = totalImages - arrived
    announceCounts('sent', {
      done: uploadCount,
      alreadyThere: duplicateCount,
      failed,
      place: tvNameOf(sentTo),
    })
  }
}

/**
 * Whether all TVs of a wall got their pictures. False if there are no results, because all TVs were removed from the
 * wall in the meantime.
 */
export const isSentToAllTvs = (results: readonly WallSendResult[]): boolean =>
  results.length > 0 && results.every(({ success }) => success)

/**
 * Shows a message that all TVs of a wall got their pictures, or which TVs didn't. If a TV has refused its picture,
 * another message says what the user can do.
 */
export function announceWallResults(
  results: readonly WallSendResult[],
  nameOf: (tvKey: TvKey) => string,
): void {
  const failed = results.filter((result) => !result.success)
  if (isSentToAllTvs(results)) toast.success(results.length === 1 ? 'Sent' : `Sent to ${results.length} TVs`)
  else if (failed.length > 0) {
    toast.error(`Couldn't send to ${failed.map(({ tvKey }) => nameOf(tvKey)).join(', ')}`)
    if (failed.some(({ code }) => code === 'UPLOAD_REFUSED')) {
      toast.error('If a TV is full, delete some of its art, then try again.')
    }
  } else toast.error(sendFailureMessage(null, null, 'send to wall'))
}
