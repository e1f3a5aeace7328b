import type { Orientation, Size } from '../../../shared/bridge/pictures'
import {
  constrainFraming,
  DEFAULT_FRAMING,
  framingRect,
  MAX_FRAMING_ZOOM,
  type Framing,
} from '../../send/framing/cropShapes'
import type { Point } from '../../send/framing/useWheelAndPinchZoom'

/** The TV's aspect ratio, width divided by height. */
export const tvAspectRatio = (orientation: Orientation): number =>
  orientation === 'portrait' ? 9 / 16 : 16 / 9

/** Moves the photo within its slot. `dx` and `dy` are fractions of the slot's size. */
export function panFraming(
  photo: Size,
  aspectRatio: number,
  framing: Framing,
  dx: number,
  dy: number,
): Framing {
  const rect = framingRect(photo.width, photo.height, aspectRatio, framing)
  if (!rect) return framing
  return constrainFraming(photo.width, photo.height, aspectRatio, {
    zoom: framing.zoom,
    cx: (rect.x + rect.width / 2 - dx * rect.width) / photo.width,
    cy: (rect.y + rect.height / 2 - dy * rect.height) / photo.height,
  })
}

const centre: Point = { x: 0.5, y: 0.5 }

/**
 * Zooms by a factor. What the photo shows at `point` stays in place, unless the photo's edge would come into the slot.
 * The coordinates of `point` are fractions of the slot's size.
 */
export function zoomFramingAt(
  photo: Size,
  aspectRatio: number,
  framing: Framing,
  factor: number,
  point = centre,
): Framing {
  const now = framingRect(photo.width, photo.height, aspectRatio, framing)
  const widest = framingRect(photo.width, photo.height, aspectRatio, DEFAULT_FRAMING)
  if (!now || !widest) return framing
  const zoom = Math.min(MAX_FRAMING_ZOOM, Math.max(1, (widest.width / now.width) * factor))
  const [width, height] = [widest.width / zoom, widest.height / zoom]
  return constrainFraming(photo.width, photo.height, aspectRatio, {
    zoom,
    cx: (now.x + point.x * now.width - point.x * width + width / 2) / photo.width,
    cy: (now.y + point.y * now.height - point.y * height + height / 2) / photo.height,
  })
}

interface UploadCrop {
  sx: number
  sy: number
  sw: number
  sh: number
  width: number
  height: number
}

/**
 * The part of the photo to cut out, in pixels, and the size to which this part is reduced for the upload. Null if the
 * photo has no size.
 */
export function computeUploadCrop(
  width: number,
  height: number,
  aspectRatio: number | null,
  framing: Framing,
  longest: number,
): UploadCrop | null {
  if (!width || !height) return null
  const rect = aspectRatio ? framingRect(width, height, aspectRatio, framing) : { x: 0, y: 0, width, height }
  if (!rect) return null
  const sx = Math.min(width - 1, Math.round(rect.x))
  const sy = Math.min(height - 1, Math.round(rect.y))
  const sw = Math.max(1, Math.min(width - sx, Math.round(rect.width)))
  const sh = Math.max(1, Math.min(height - sy, Math.round(rect.height)))
  const scale = Math.min(1, longest / Math.max(sw, sh))
  const sentWidth = Math.max(1, Math.round(sw * scale))
  const sentHeight = Math.max(1, Math.round(aspectRatio ? sentWidth / aspectRatio : sh * scale))
  return { sx, sy, sw, sh, width: sentWidth, height: sentHeight }
}
