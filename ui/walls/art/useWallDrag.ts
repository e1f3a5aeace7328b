import { useCallback, useEffect, useMemo, useRef, useState, type DragEvent } from 'react'
import type { PoolTvKey } from '../../../shared/tvKeys'
import type { ChangeArt } from './useWallArt'
import { dragType, drop, type DropPlace, type WallDragPayload } from './wallDrag'

export interface DropTarget {
  tvKey: PoolTvKey
  place: DropPlace
}

export interface WallDrag {
  start(event: DragEvent, payload: WallDragPayload): void
  over(event: DragEvent, target: DropTarget | null): void
  drop(event: DragEvent, target: DropTarget): void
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
    return {
      start(event, payload) {
        event.stopPropagation()
        event.dataTransfer.effectAllowed = 'move'
        event.dataTransfer.setData(dragType, JSON.stringify(payload))
        carried.current = payload
        setPayload(payload)
      },
      over(event, target) {
        if (!isOurs(event)) return
        event.stopPropagation()
        if (target) {
          event.preventDefault()
          event.dataTransfer.dropEffect = 'move'
        }
        // It comes many times a second.
        setTarget((last) => (last?.tvKey === target?.tvKey && last?.place === target?.place ? last : target))
      },
      drop(event, { tvKey, place }) {
        const payload = carried.current
        if (!isOurs(event) || !payload) return
        event.preventDefault()
        event.stopPropagation()
        end()
        change((art) => drop(art, tvKey, payload, place))
      },
    }
  }, [change, end])

  return { payload, target, drag }
}
