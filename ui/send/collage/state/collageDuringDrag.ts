import type { Artwork } from '../../../../shared/artwork'
import { hasSpreadPhoto, placePhoto, moveOrSwapPhoto, type Collage } from './collage'

/** The dragged photo. `from` is the index of its slot, or undefined if it comes from the tray. */
export type DraggedPhoto = { photo: Artwork; from?: undefined } | { photo: Artwork; from: number }

export interface Drag {
  dragged: DraggedPhoto
  /** The index of the slot under the pointer. Null if the pointer is outside all slots. */
  over: number | null
}

/**
 * The collage to show during a drag: with the dragged photo in the slot under the pointer. A collage with one photo
 * spread over all slots is returned unchanged.
 */
export function collageDuringDrag(collage: Collage, drag: Drag | null): Collage {
  if (!drag || drag.over === null || hasSpreadPhoto(collage)) return collage
  const { dragged, over } = drag
  return dragged.from === undefined
    ? placePhoto(collage, dragged.photo, over)
    : moveOrSwapPhoto(collage, dragged.from, over)
}
