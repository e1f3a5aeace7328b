import { getTargetDimensions } from '../../../shared/frameMatting'
import type { CropPct, Orientation, Size } from '../../../shared/bridge/pictures'
import { adaptAdjustmentToOrientation, type ImageAdjustment } from '../framing/adjustment'
import { stagedAdjustment, type ImportChoices } from './importFraming'
import { checkImageFit, type ImageFitReview } from './checkImageFit'
import type { StagedFile } from './stagedFiles'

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

/**
 * How one photo of an import will be framed on a screen with this orientation. Null if the photo can't be read, or if
 * its size isn't known yet. `coverCrop` is the crop with which the photo fills the screen. It is missing until the host
 * has suggested one.
 */
export function adjustmentForOrientation(
  { path }: StagedFile,
  { width, height }: Partial<Size>,
  orientationMode: Orientation,
  { coverCrop, ...choices }: Omit<ImportChoices, 'coverCrops'> & { coverCrop?: CropPct },
): ImageAdjustment | null {
  if (!width || !height) return null
  const coverCrops = { [path]: coverCrop ?? null }
  return adaptAdjustmentToOrientation(stagedAdjustment(path, { ...choices, coverCrops }), orientationMode, {
    width,
    height,
  })
}

export function fittingPhotosSummary(reviews: readonly (PhotoReview | undefined)[]): string | null {
  const ready = reviews.filter((review) => review?.status === 'ready').length
  if (ready === 0) return null
  if (ready < reviews.length) return `${ready} already fit the screen`
  return ready === 1 ? 'Already fits the screen' : 'All fit the screen'
}
