import { useLayoutEffect, useState, useSyncExternalStore, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { autoColumnsFor, effectiveColumns, mostColumns } from './gridColumns'
import { gridColumnStore } from './gridColumnStore'

/** How wide a grid of art is, and how many columns it has. The store of the thumbnail size hears of its width. */
export function useGridColumns(container: RefObject<HTMLElement | null>) {
  const [width, setWidth] = useState(0)
  const chosen = useSyncExternalStore(gridColumnStore.subscribe, gridColumnStore.getColumns)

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

  const own = { autoColumns: autoColumnsFor(width), gridWidth: width }
  return { width, columns: effectiveColumns(chosen, own) ?? 1, maxColumns: mostColumns(own) }
}
