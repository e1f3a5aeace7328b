import { startTransition, useCallback, useMemo, useRef, useState } from 'react'
import { idOf, nothing, withItems, withoutIds, type Selectable, type Selection } from './selection'

/**
 * The selected items of a grid. A plain click calls `selectSingle`, one with Cmd or Ctrl `toggleSelection`, one
 * with Shift `selectRange`. These functions stay the same, so a tile is drawn again only when its mark changes.
 */
export function useImageSelection<T extends Selectable>() {
  const [selectedImages, setSelected] = useState<Selection<T>>(nothing)
  /** The id of the item from which a range is counted. Its place changes with each other list. */
  const anchor = useRef<string | null>(null)

  const toggleSelection = useCallback((item: T) => {
    anchor.current = idOf(item)
    setSelected((selection) =>
      idOf(item) in selection ? withoutIds(selection, [idOf(item)]) : withItems(selection, [item]),
    )
  }, [])

  const selectSingle = useCallback((item: T) => {
    anchor.current = idOf(item)
    setSelected(withItems<T>(nothing, [item]))
  }, [])

  const selectRange = useCallback((item: T, list: readonly T[]) => {
    const placeOf = (id: string | null) => list.findIndex((other) => idOf(other) === id)
    const to = placeOf(idOf(item))
    if (to < 0) return
    let from = placeOf(anchor.current)
    if (from < 0) {
      anchor.current = idOf(item)
      from = to
    }
    const items = list.slice(Math.min(from, to), Math.max(from, to) + 1)
    setSelected((selection) => withItems(selection, items))
  }, [])

  /** Ids that a drag rectangle has reached and left again. */
  const handleDragSelect = useCallback(
    (
      addedIds: ReadonlyArray<string | number>,
      removedIds: ReadonlyArray<string | number>,
      list: readonly T[],
    ) => {
      const byId = new Map(addedIds.length ? list.map((item) => [idOf(item), item]) : [])
      const items = addedIds.flatMap((id) => byId.get(String(id)) ?? [])
      setSelected((selection) => withoutIds(withItems(selection, items), removedIds.map(String)))
    },
    [],
  )

  const resetSelection = useCallback(() => {
    startTransition(() => setSelected((selection) => (Object.keys(selection).length ? nothing : selection)))
  }, [])

  return useMemo(
    () => ({
      selectedImages,
      selectedCount: Object.keys(selectedImages).length,
      isSelected: (item: T) => idOf(item) in selectedImages,
      getSelectedArray: () => Object.values(selectedImages),
      toggleSelection,
      selectSingle,
      selectRange,
      handleDragSelect,
      resetSelection,
    }),
    [selectedImages, toggleSelection, selectSingle, selectRange, handleDragSelect, resetSelection],
  )
}
