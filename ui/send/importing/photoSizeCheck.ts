import { getTargetDimensions } from '../../../shared/frameMatting'
import type { Orientation, Size } from '../../../shared/bridge/pictures'

export type ImageFitReview =
  /** The photo already has the aspect ratio of the screen. */
  | { status: 'ready'; reason?: undefined }
  | { status: 'needs_crop'; reason?: undefined }
  /** `reason` is the text that the user reads. */
  | { status: 'too_small' | 'error'; reason: string }

const leastLongSide = 1500
const leastShortSide = 1000
const shapeTolerance = 0.015
const recommendation = `We recommend one side at least ${leastLongSide}px and the other at least ${leastShortSide}px.`

const isLarge = (width: number, height: number) =>
  Math.max(width, height) >= leastLongSide && Math.min(width, height) >= leastShortSide

/** Checks whether a photo of this size can fill the screen without looking grainy, and whether it must be cropped. */
export function checkImageFit(width: unknown, height: unknown, target: Size): ImageFitReview {
  const w = Number(width)
  const h = Number(height)
  if (!w || !h) return { status: 'error', reason: "We couldn't read this image." }

  const screen = target.width / target.height
  const photo = w / h
  if (Math.abs(photo - screen) <= shapeTolerance) {
    if (isLarge(w, h)) return { status: 'ready' }
    return { status: 'too_small', reason: `Too small to upscale cleanly. ${recommendation}` }
  }
  const isLargeEnough = photo > screen ? isLarge(h * screen, h) : isLarge(w, w / screen)
  if (isLargeEnough) return { status: 'needs_crop' }
  return { status: 'too_small', reason: `Too small after crop. ${recommendation}` }
}

/** Whether a photo can be imported, and its size. The size is missing if the photo can't be opened. */
export type PhotoReview = (ImageFitReview | { status: 'too_large'; reason: string }) & Partial<Size>

/** The size of a photo, the reason why it is too large to open, or null if it can't be read. */
export type Measured = Size | { tooLarge: string } | null

export type ByPath<T> = Readonly<Record<string, T>>

/** Checks whether a photo can be shown on a screen with this orientation. `size` is null if the photo can't be read. */
export function reviewPhotoSize(size: Measured, orientationMode: Orientation): PhotoReview {
  if (size && 'tooLarge' in size) return { status: 'too_large', reason: size.tooLarge }
  const review = checkImageFit(size?.width, size?.height, getTargetDimensions(orientationMode))
  return review.status === 'error' ? review : { ...size, ...review }
}

export const cannotOpen = (review: PhotoReview | undefined) =>
  review?.status === 'error' || review?.status === 'too_large'

export const isSkipped = (review: PhotoReview | undefined, isIncludedAnyway: boolean) =>
  cannotOpen(review) || (review?.status === 'too_small' && !isIncludedAnyway)

/** Says how many photos already have the screen's shape. Null if none has. */
export function fittingPhotosSummary(reviews: readonly (PhotoReview | undefined)[]): string | null {
  const ready = reviews.filter((review) => review?.status === 'ready').length
  if (ready === 0) return null
  if (ready < reviews.length) return `${ready} already fit the screen`
  return ready === 1 ? 'Already fits the screen' : 'All fit the screen'
}
