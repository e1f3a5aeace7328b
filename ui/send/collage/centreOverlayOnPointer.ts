import type { Modifier } from '@dnd-kit/core'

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
