import { startTransition, useCallback, useMemo, useRef, useState } from 'react'
import { idOf, nothing, withItems, withoutIds, type Selectable, type Selection } from './selection'

const placeOf = (item: Selectable, list: readonly Selectable[]) =>
  list.findIndex((other) => idOf(other) === idOf(item))

/**
 * The selected items of a grid. A plain click calls `selectSingle`, one with Cmd or Ctrl `toggleSelection`, one
 * with Shift `selectRange`. These functions stay the same, so a tile is drawn again only when its mark changes.
 */
export function useImageSelection<T extends Selectable>() {
  const [selectedImages, setSelected] = useState<Selection<T>>(nothing)
  /** The place in the list from which a range is counted. */
  const anchor = useRef(-1)

  const toggleSelection = useCallback((item: T, list?: readonly T[]) => {
    if (list) anchor.current = placeOf(item, list)
    setSelected((selection) =>
      idOf(item) in selection ? withoutIds(selection, [idOf(item)]) : withItems(selection, [item]),
    )
  }, [])

  const selectSingle = useCallback((item: T, list?: readonly T[]) => {
    if (list) anchor.current = placeOf(item, list)
    setSelected(withItems<T>(nothing, [item]))
  }, [])

  const selectRange = useCallback((item: T, list: readonly T[]) => {
    const place = placeOf(item, list)
    if (place < 0) return
    if (anchor.current < 0) anchor.current = place
    const range = [anchor.current, place].sort((a, b) => a - b) as [number, number]
    const items = list.slice(range[0], range[1] + 1)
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
