import { useCallback, useEffect, useMemo, useRef, useState, type DragEvent } from 'react'
import type { ChangeArt } from './useWallArt'
import { dragType, drop, type DropTarget, type WallDragPayload } from './wallDrag'

type OnDrag = (event: DragEvent) => void

export interface WallDrag {
  start(event: DragEvent, payload: WallDragPayload): void
  /** Over an element that takes nothing. */
  pass: OnDrag
  /** Handlers of an element that takes what is dropped on it. */
  zone(target: DropTarget): { onDragEnter: OnDrag; onDragOver: OnDrag; onDrop: OnDrag }
}

/** Drags of the browser's own kind: the pieces come along as pictures, over everything on the screen. */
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
      // It comes many times a second.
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
        // A quick drop follows `dragenter` without a `dragover`, and the browser refuses it unless that was cancelled.
        onDragEnter: (event) => over(event, target),
        onDragOver: (event) => over(event, target),
        onDrop(event) {
          const payload = carried.current
          if (!isOurs(event) || !payload) return
          event.preventDefault()
          event.stopPropagation()
          end()
          change((art) => drop(art, target.tvKey, payload, target.place))
        },
      }),
    }
  }, [change, end])

  return { payload, target, drag }
}
