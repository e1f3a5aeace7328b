/*
 * Measures the grid's width and combines it with the saved choice for the orientation to get a
 * number of columns. A layout effect feeds the widths into state, and each render clamps the saved
 * number or falls back to a default. The zoom callbacks save a new choice and put it into state,
 * so that the next render shows it.
 */
import { useLayoutEffect, useMemo, useState, type RefObject } from 'react'
import type { Orientation } from '../../../../shared/bridge/pictures'
import { gridSelector, itemSelector } from '../../../parts/grid/gridMarks'
import { createWidthStabilizer } from '../../../parts/grid/createWidthStabilizer'
import { useGridRelayoutAnimation } from '../../../parts/grid/useGridRelayoutAnimation'
import {
  clampTvGridColumns,
  defaultTvGridColumns,
  getTvGridMaxColumns,
  getTvGridMinColumns,
  parseTvGridColumns,
  readTvGridColumns,
  saveTvGridColumns,
  tvGridColumnsAfterZoom,
  TV_GRID_NARROW_WIDTH,
} from './tvGridColumns'

/**
 * The attribute with a tile's content id. When the number of columns changes, the animation that moves the tiles finds
 * them by this attribute.
 */
export const tileKeyAttribute = 'data-content-id'

/** The grid's width and number of columns, and the props for `GridZoom`, with which the user changes that number. */
export function useTvGridColumns(
  area: RefObject<HTMLElement | null>,
  orientation: Orientation,
  isShown: boolean,
) {
  // `width` is null until the first measurement, so the calculations below have to cope with an
  // unknown width.
  const [{ width, paneWidth }, setWidths] = useState({ width: null as number | null, paneWidth: 0 })
  const [chosen, setChosen] = useState({ orientation, columns: readTvGridColumns(orientation) })
  // Setting state while rendering makes React render again at once, before the screen shows the
  // other orientation's number. The condition ends the repetition.
  if (chosen.orientation !== orientation) {
    setChosen({ orientation, columns: readTvGridColumns(orientation) })
  }

  useLayoutEffect(() => {
    const element = area.current
    if (!element || !isShown) return
    const follow = createWidthStabilizer()
    const measure = () => {
      const { paddingLeft, paddingRight } = getComputedStyle(element)
      const inner = element.clientWidth - parseFloat(paddingLeft) - parseFloat(paddingRight)
      const width = follow(Math.round(inner))
      const paneWidth = element.closest('.main-content')?.clientWidth ?? width
      // Returning the same object lets React skip a render when a resize changes neither width.
      setWidths((known) =>
        known.width === width && known.paneWidth === paneWidth ? known : { width, paneWidth },
      )
    }
    // Measuring within the layout effect gets the width into state before the browser paints.
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [area, isShown])

  const stored = clampTvGridColumns(chosen.columns, orientation, width)
  // Without a saved choice, `stored` is null and the number depends on the widths.
  const shown =
    stored ??
    defaultTvGridColumns(orientation, { gridWidth: width ?? 0, paneWidth, windowWidth: window.innerWidth })
  const least = getTvGridMinColumns(orientation, width !== null && width < TV_GRID_NARROW_WIDTH)
  const most = getTvGridMaxColumns(orientation, width)
  const capture = useGridRelayoutAnimation(area, shown, {
    gridSelector,
    itemSelector,
    keyAttribute: tileKeyAttribute,
  })

  const zoom = useMemo(() => {
    const show = (columns: number | null) => {
      if (columns === null || columns === stored) return
      // This has to run before the state changes, while the tiles are still at their old places.
      capture()
      setChosen({ orientation, columns })
      saveTvGridColumns(orientation, columns)
    }
    return {
      columns: stored,
      minColumns: least,
      maxColumns: most,
      canZoomIn: stored === null || stored > least,
      canZoomOut: stored === null || stored < most,
      // Zooming starts from the number on screen, so it also works while no choice is saved.
      onZoomIn: () => show(tvGridColumnsAfterZoom(shown, 'in', orientation, width)),
      onZoomOut: () => show(tvGridColumnsAfterZoom(shown, 'out', orientation, width)),
      onSetColumns: (columns: number) =>
        show(clampTvGridColumns(parseTvGridColumns(columns, orientation), orientation, width)),
    }
  }, [capture, orientation, stored, shown, least, most, width])

  return { width, columns: shown, zoom }
}
