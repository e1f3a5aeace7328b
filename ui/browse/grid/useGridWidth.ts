import { useLayoutEffect, useState, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { autoColumnsFor } from './gridColumns'
import { gridColumnStore } from './gridColumnStore'

/** The width that a grid has, reported to the store of the thumbnail size. None before it has been measured. */
export function useGridWidth(container: RefObject<HTMLElement | null>): number | null {
  const [width, setWidth] = useState<number | null>(null)
  useLayoutEffect(() => {
    const element = container.current
    if (!element) return
    const measure = () => {
      const width = element.clientWidth || window.innerWidth
      gridColumnStore.reportLayout(autoColumnsFor(width), width)
      setWidth(width)
    }
    measure()
    // At once, or the pictures would be painted in their old size in between.
    const observer = new ResizeObserver(() => flushSync(measure))
    observer.observe(element)
    return () => observer.disconnect()
  }, [container])
  return width
}
