import { useLayoutEffect, useState, useSyncExternalStore, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { steadyWidth } from '../../parts/grid/steadyWidth'
import { autoColumnsFor, effectiveColumns, mostColumns } from './gridColumns'
import { gridColumnStore } from './gridColumnStore'

/**
 * How wide a grid of art is, and how many columns it has. The store of the thumbnail size hears of its width. A grid
 * with small tiles has a size of its own.
 */
export function useGridColumns(container: RefObject<HTMLElement | null>, hasSmallTiles = false) {
  const [width, setWidth] = useState(0)
  const chosen = useSyncExternalStore(gridColumnStore.subscribe, gridColumnStore.getColumns)

  useLayoutEffect(() => {
    const element = container.current
    if (!element) return
    const follow = steadyWidth()
    const measure = () => {
      const width = follow(element.clientWidth || window.innerWidth)
      if (!hasSmallTiles) gridColumnStore.reportLayout(autoColumnsFor(width), width)
      setWidth(width)
    }
    measure()
    // At once, or the pictures would be painted in their old size in between.
    const observer = new ResizeObserver(() => flushSync(measure))
    observer.observe(element)
    return () => observer.disconnect()
  }, [container, hasSmallTiles])

  const own = { autoColumns: autoColumnsFor(width), gridWidth: width }
  const maxColumns = mostColumns(own)
  return { width, columns: hasSmallTiles ? maxColumns : (effectiveColumns(chosen, own) ?? 1), maxColumns }
}
