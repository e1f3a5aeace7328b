import { useState } from 'react'
import {
  PointerSensor,
  useSensor,
  useSensors,
  type CollisionDetection,
  type DndContextProps,
  type DragEndEvent,
  type DragOverEvent,
  type Modifier,
} from '@dnd-kit/core'
import { dragThresholdPx } from '../../parts/dragThresholdPx'
import type { Drag, DraggedPhoto } from './state/collageDuringDrag'
import type { CollageActions } from './state/useCollageActions'

const slotIndexBelow = ({ over }: DragOverEvent | DragEndEvent) =>
  (over?.data.current?.slotIndex ?? null) as number | null

/**
 * Finds the slot that is visible under the pointer. The drag library's own detection only compares positions. In a
 * zoomed preview, it would also find slots that are hidden outside the preview's frame.
 */
const slotCollisionDetection: CollisionDetection = ({ pointerCoordinates, droppableContainers }) => {
  const hit = pointerCoordinates && document.elementFromPoint(pointerCoordinates.x, pointerCoordinates.y)
  return droppableContainers
    .filter(({ node }) => hit && node.current?.contains(hit))
    .map(({ id }) => ({ id }))
}

/**
 * These options are defined outside the hook, so that they are the same object at each render. Otherwise, every photo
 * in the tray would render again whenever the editor renders.
 */
const pointerOptions = { activationConstraint: { distance: dragThresholdPx } }

/** Lets the user drag photos from the tray into slots, and from one slot to another. */
export function usePhotoDragging(actions: CollageActions) {
  const [drag, setDrag] = useState<Drag | null>(null)
  const sensors = useSensors(useSensor(PointerSensor, pointerOptions))
  const context: DndContextProps = {
    sensors,
    collisionDetection: slotCollisionDetection,
    autoScroll: false,
    onDragStart({ active }) {
      actions.cancelSwap()
      setDrag({ dragged: active.data.current as DraggedPhoto, over: null })
    },
    onDragOver: (event) => setDrag((current) => current && { ...current, over: slotIndexBelow(event) }),
    onDragEnd(event) {
      const dragged = event.active.data.current as DraggedPhoto
      const slotIndex = slotIndexBelow(event)
      if (slotIndex !== null && dragged.from === undefined) actions.dropPhoto(dragged.photo, slotIndex)
      else if (slotIndex !== null && dragged.from !== undefined) actions.dropSlot(dragged.from, slotIndex)
      setDrag(null)
    },
    onDragCancel: () => setDrag(null),
  }
  return { drag, context }
}

/** Centres the dragged picture on the pointer, wherever on the photo the drag began. */
export const centreOverlayOnPointer: Modifier = ({ activatorEvent, draggingNodeRect, transform }) => {
  if (!draggingNodeRect || !(activatorEvent instanceof MouseEvent)) return transform
  const { left, top, width, height } = draggingNodeRect
  return {
    ...transform,
    x: transform.x + activatorEvent.clientX - left - width / 2,
    y: transform.y + activatorEvent.clientY - top - height / 2,
  }
}
