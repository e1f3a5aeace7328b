import type { Size } from '../../../shared/bridge/pictures'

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
