import type { CollisionDetection } from '@dnd-kit/core'
import type { Artwork } from '../../../shared/artwork'
import { isSpread, placePhoto, swapSlots, type Collage } from './collage'

/** What is being dragged: a photo of the tray, or the one in a slot. */
export type Dragged = { photo: Artwork; from?: undefined } | { photo: Artwork; from: number }

export interface Drag {
  dragged: Dragged
  /** The slot below the pointer. */
  over: number | null
}

/** The collage as it would be after a drop here. */
export function previewDrop(collage: Collage, drag: Drag | null): Collage {
  if (!drag || drag.over === null || isSpread(collage)) return collage
  const { dragged, over } = drag
  return dragged.from === undefined
    ? placePhoto(collage, dragged.photo, over)
    : swapSlots(collage, dragged.from, over)
}

/** By what lies below the pointer: a slot that is zoomed beyond the preview's frame can't be hit out there. */
export const slotUnderPointer: CollisionDetection = ({ pointerCoordinates, droppableContainers }) => {
  const hit = pointerCoordinates && document.elementFromPoint(pointerCoordinates.x, pointerCoordinates.y)
  return droppableContainers
    .filter(({ node }) => hit && node.current?.contains(hit))
    .map(({ id }) => ({ id }))
}
