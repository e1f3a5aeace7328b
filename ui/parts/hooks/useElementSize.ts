import { useLayoutEffect, useState, type RefObject } from 'react'
import type { Size } from '../../../shared/bridge/pictures'

/**
 * The size of an element, which the component must render from the start. Null while its width or height is 0. With
 * `settlesMs`, a change is only returned once the size has stayed the same for that many milliseconds.
 */
export function useElementSize(element: RefObject<HTMLElement | null>, settlesMs = 0): Size | null {
  const [size, setSize] = useState<Size | null>(null)
  useLayoutEffect(() => {
    const box = element.current!
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = box
      setSize((known) => {
        if (!width || !height) return null
        return known?.width === width && known.height === height ? known : { width, height }
      })
    }
    measure()
    let settling: number | undefined
    const observer = new ResizeObserver(() => {
      window.clearTimeout(settling)
      if (settlesMs) settling = window.setTimeout(measure, settlesMs)
      else measure()
    })
    observer.observe(box)
    return () => {
      observer.disconnect()
      window.clearTimeout(settling)
    }
  }, [element, settlesMs])
  return size
}
