import { useCallback, useEffect, useMemo, useRef, useState, type DragEvent } from 'react'
import type { ChangeArt } from './tray/wallTray'
import { dragType, artAfterDrop, type DropTarget, type WallDragPayload } from './wallDrag'

type OnDrag = (event: DragEvent) => void

export interface WallDrag {
  start(event: DragEvent, payload: WallDragPayload): void
  /** The event handler for elements that accept no drop. */
  pass: OnDrag
  /** The event handlers for an element that accepts drops. */
  zone(target: DropTarget): { onDragEnter: OnDrag; onDragOver: OnDrag; onDrop: OnDrag }
}

/**
 * Lets the user drag pictures from the tray to the TVs of a wall, and from one TV to another. Uses the browser's own
 * drag and drop, so that the dragged pictures are visible above everything else.
 */
export function useWallDrag(change: ChangeArt) {
  const [payload, setPayload] = useState<WallDragPayload | null>(null)
  const [target, setTarget] = useState<DropTarget | null>(null)
  const carried = useRef<WallDragPayload | null>(null)

  const end = useCallback(() => {
    carried.current = null
    setPayload(null)
    setTarget(null)
  }, [])
  useEffect(() => {
    window.addEventListener('dragend', end)
    window.addEventListener('drop', end)
    return () => {
      window.removeEventListener('dragend', end)
      window.removeEventListener('drop', end)
    }
  }, [end])

  const drag = useMemo((): WallDrag => {
    const isOurs = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes(dragType)
    const over = (event: DragEvent, target: DropTarget | null) => {
      if (!isOurs(event)) return
      event.stopPropagation()
      if (target) {
        event.preventDefault()
        event.dataTransfer.dropEffect = 'move'
      }
      // This event is fired many times per second, so the state changes only for a new target.
      setTarget((last) => (last?.tvKey === target?.tvKey && last?.place === target?.place ? last : target))
    }
    return {
      start(event, payload) {
        event.stopPropagation()
        event.dataTransfer.effectAllowed = 'move'
        event.dataTransfer.setData(dragType, JSON.stringify(payload))
        carried.current = payload
        setPayload(payload)
      },
      pass: (event) => over(event, null),
      zone: (target) => ({
        // If the user drops quickly, there may be no `dragover` event. The browser then accepts the drop only if the
        // default action of `dragenter` was prevented.
        onDragEnter: (event) => over(event, target),
        onDragOver: (event) => over(event, target),
        onDrop(event) {
          const payload = carried.current
          if (!isOurs(event) || !payload) return
          event.preventDefault()
          event.stopPropagation()
          end()
          change((art) => artAfterDrop(art, target.tvKey, payload, target.place))
        },
      }),
    }
  }, [change, end])

  return { payload, target, drag }
}
