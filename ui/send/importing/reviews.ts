import { getTargetDimensions } from '../../../shared/frameMatting'
import type { CropPct, Orientation, Size } from '../../../shared/bridge/pictures'
import {
  stagedAdjustment,
  turnAdjustment,
  type ImageAdjustment,
  type ImportChoices,
} from '../framing/adjustment'
import { checkImageFit, type ImageFitReview } from './checkImageFit'
import { centredCoverCrop } from '../framing/framing'
import type { StagedFile } from './stagedFiles'

/** What is known of a photo. One that can't be read has no size. */
export type PhotoReview = ImageFitReview & Partial<Size>

export type ByPath<T> = Readonly<Record<string, T>>

/** Null stands for a photo that couldn't be measured. */
export function reviewPhoto(size: Size | null, orientationMode: Orientation): PhotoReview {
  const review = checkImageFit(size?.width, size?.height, getTargetDimensions(orientationMode))
  return review.status === 'error' ? review : { ...size, ...review }
}

export const isSkipped = (review: PhotoReview | undefined, isIncludedAnyway: boolean) =>
  review?.status === 'error' || (review?.status === 'too_small' && !isIncludedAnyway)

/** How a photo will look; null for one that can't be read or hasn't been measured. */
export function adjustmentOf(
  { path }: StagedFile,
  { width, height }: Partial<Size>,
  orientationMode: Orientation,
  { coverCrop, ...choices }: Omit<ImportChoices, 'coverCrops'> & { coverCrop?: CropPct },
): ImageAdjustment | null {
  if (!width || !height) return null
  const screen = getTargetDimensions(orientationMode)
  const coverCrops = { [path]: coverCrop ?? centredCoverCrop(width, height, screen.width / screen.height) }
  return turnAdjustment(stagedAdjustment(path, { ...choices, coverCrops }), orientationMode, {
    width,
    height,
  })
}

/** What the header says of photos that have the screen's shape already. */
export function fitsText(reviews: readonly (PhotoReview | undefined)[]): string | null {
  const ready = reviews.filter((review) => review?.status === 'ready').length
  if (ready === 0) return null
  if (ready < reviews.length) return `${ready} already fit the screen`
  return ready === 1 ? 'Already fits the screen' : 'All fit the screen'
}
