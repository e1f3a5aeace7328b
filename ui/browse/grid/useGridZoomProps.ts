import { useMemo, useSyncExternalStore } from 'react'
import {
  clampedChoiceOrAutoColumns,
  leastColumns,
  mostColumns,
  parseAndClampColumns,
} from './layout/columnCount'
import { gridColumnStore } from './layout/gridColumnStore'

/** Returns the props for the `GridZoom` control of an `ArtGrid`. */
export function useGridZoomProps() {
  const { getColumns, getLayout, subscribe, setColumns } = gridColumnStore
  const chosen = useSyncExternalStore(subscribe, getColumns)
  const layout = useSyncExternalStore(subscribe, getLayout)
  return useMemo(() => {
    const columns = clampedChoiceOrAutoColumns(chosen, layout)
    const minColumns = leastColumns(layout)
    const maxColumns = mostColumns(layout)
    const onSetColumns = (count: number) => {
      const wanted = parseAndClampColumns(count)
      if (wanted !== null) setColumns(Math.min(maxColumns, Math.max(minColumns, wanted)))
    }
    return {
      columns,
      minColumns,
      maxColumns,
      onSetColumns,
      onZoomIn: () => columns !== null && onSetColumns(columns - 1),
      onZoomOut: () => columns !== null && onSetColumns(columns + 1),
      canZoomIn: columns === null || columns > minColumns,
      canZoomOut: columns === null || columns < maxColumns,
    }
  }, [chosen, layout, setColumns])
}
