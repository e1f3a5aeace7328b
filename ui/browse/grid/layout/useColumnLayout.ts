import { useLayoutEffect, useMemo, useRef } from 'react'
import { assignColumns, layOutColumns, type ColumnLayout } from './columnLayout'

interface Assignment {
  ids: readonly string[]
  columns: number
  columnOf: readonly number[]
}

/**
 * Lays out a list of pictures in columns. A picture keeps its column when more pictures are added at the end of the
 * list, and when the real shape of a picture becomes known.
 */
export function useColumnLayout(
  width: number,
  columns: number,
  ids: readonly string[],
  shapes: readonly number[],
): ColumnLayout {
  const last = useRef<Assignment | null>(null)
  const columnOf = useMemo(() => {
    const previous = last.current?.columns === columns ? last.current : null
    return assignColumns(columns, shapes, previous?.columnOf.slice(0, countSameAtStart(previous.ids, ids)))
  }, [columns, ids, shapes])
  useLayoutEffect(() => void (last.current = { ids, columns, columnOf }))
  return useMemo(() => layOutColumns(width, columns, shapes, columnOf), [width, columns, shapes, columnOf])
}

/** The number of pictures that are the same at the start of both lists. */
function countSameAtStart(before: readonly string[], after: readonly string[]): number {
  const other = before.findIndex((id, place) => id !== after[place])
  return other < 0 ? before.length : other
}
