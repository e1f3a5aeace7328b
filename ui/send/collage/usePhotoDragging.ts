import { useState } from 'react'
import {
  PointerSensor,
  useSensor,
  useSensors,
  type DndContextProps,
  type DragEndEvent,
  type DragOverEvent,
} from '@dnd-kit/core'
import { slotCollisionDetection, type Drag, type DraggedPhoto } from './collageAfterDrop'
import type { CollageActions } from './useCollage'

const slotIndexBelow = ({ over }: DragOverEvent | DragEndEvent) =>
  (over?.data.current?.slotIndex ?? null) as number | null

/**
 * These options are defined outside the hook, so that they are the same object at each render. Otherwise, every photo
 * in the tray would render again whenever the editor renders.
 */
const pointerOptions = { activationConstraint: { distance: 6 } }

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
