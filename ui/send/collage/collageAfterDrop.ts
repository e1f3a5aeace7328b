import type { CollisionDetection } from '@dnd-kit/core'
import type { Artwork } from '../../../shared/artwork'
import { hasSpreadPhoto, placePhoto, swapSlots, type Collage } from './collage'

/** The dragged photo. `from` is the index of its slot, or undefined if it comes from the tray. */
export type Dragged = { photo: Artwork; from?: undefined } | { photo: Artwork; from: number }

export interface Drag {
  dragged: Dragged
  /** The index of the slot under the pointer. */
  over: number | null
}

/** The collage as it would look if the user dropped the photo now. Unchanged if a photo is spread over all slots. */
export function collageAfterDrop(collage: Collage, drag: Drag | null): Collage {
  if (!drag || drag.over === null || hasSpreadPhoto(collage)) return collage
  const { dragged, over } = drag
  return dragged.from === undefined
    ? placePhoto(collage, dragged.photo, over)
    : swapSlots(collage, dragged.from, over)
}

/**
 * Finds the slot that is visible under the pointer. The default detection compares positions, and would also find parts
 * of a zoomed slot that are hidden outside the frame.
 */
export const slotUnderPointer: CollisionDetection = ({ pointerCoordinates, droppableContainers }) => {
  const hit = pointerCoordinates && document.elementFromPoint(pointerCoordinates.x, pointerCoordinates.y)
  return droppableContainers
    .filter(({ node }) => hit && node.current?.contains(hit))
    .map(({ id }) => ({ id }))
}
