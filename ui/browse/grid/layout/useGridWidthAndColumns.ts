import { useLayoutEffect, useState, useSyncExternalStore, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { createWidthStabilizer } from '../../../parts/grid/createWidthStabilizer'
import { autoColumnsFor, clampedChoiceOrAutoColumns, mostColumns } from './columnCount'
import { gridColumnStore } from './gridColumnStore'

/** The width of a small tile, with the space beside it. */
const SMALL_TILE_PX = 160

/**
 * Returns the width of an art grid and its number of columns, and reports the width to `gridColumnStore`. A grid with
 * small tiles doesn't report its width, and ignores the number of columns that the user has chosen.
 */
export function useGridWidthAndColumns(container: RefObject<HTMLElement | null>, hasSmallTiles = false) {
  const [width, setWidth] = useState(0)
  const chosen = useSyncExternalStore(gridColumnStore.subscribe, gridColumnStore.getColumns)

  useLayoutEffect(() => {
    const element = container.current
    if (!element) return
    const follow = createWidthStabilizer()
    const measure = () => {
      const width = follow(element.clientWidth || window.innerWidth)
      if (!hasSmallTiles) gridColumnStore.reportLayout(autoColumnsFor(width), width)
      setWidth(width)
    }
    measure()
    // Renders synchronously. Otherwise, the browser would paint the pictures in their old size for a moment.
    const observer = new ResizeObserver(() => flushSync(measure))
    observer.observe(element)
    return () => observer.disconnect()
  }, [container, hasSmallTiles])

  const own = { autoColumns: autoColumnsFor(width), gridWidth: width }
  const maxColumns = mostColumns(own)
  const smallColumns = Math.max(maxColumns, Math.floor(width / SMALL_TILE_PX))
  return {
    width,
    columns: hasSmallTiles ? smallColumns : (clampedChoiceOrAutoColumns(chosen, own) ?? 1),
    maxColumns,
  }
}
