import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import { selectionKeyOf } from '../../parts/grid/selection'

/** How long the pointer must rest before new pictures appear, in milliseconds. */
const restMs = 800

/**
 * Returns the pictures to show. While the user moves the pointer, pictures that are added to the list don't appear yet.
 * An import adds a photo at the top each second, and all others move. The user would then click on a wrong picture.
 */
export function useDelayNewImagesWhileMouseMoves(images: Artwork[]): Artwork[] {
  const [shown, setShown] = useState(images)
  const movedAt = useRef(-Infinity)

  useEffect(() => {
    const onMove = () => {
      movedAt.current = performance.now()
    }
    window.addEventListener('pointermove', onMove)
    return () => window.removeEventListener('pointermove', onMove)
  }, [])

  useLayoutEffect(() => {
    if (shown === images) return
    let timer: number | undefined
    const showOnceAtRest = () => {
      const wait = movedAt.current + restMs - performance.now()
      if (wait > 0) timer = window.setTimeout(showOnceAtRest, wait)
      else setShown(images)
    }
    if (shown.length > 0 && images.length > shown.length && hasAll(images, shown)) showOnceAtRest()
    else setShown(images)
    return () => window.clearTimeout(timer)
  }, [images, shown])

  return shown
}

function hasAll(images: readonly Artwork[], wanted: readonly Artwork[]): boolean {
  const keys = new Set(images.map(selectionKeyOf))
  return wanted.every((image) => keys.has(selectionKeyOf(image)))
}
