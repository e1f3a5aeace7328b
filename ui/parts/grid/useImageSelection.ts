import { useCallback, useMemo, useRef, useState } from 'react'
import {
  emptySelection,
  selectionKeyOf,
  withItems,
  withoutKeys,
  type Selectable,
  type Selection,
} from './selection'

/** The modifier keys of a click on an item. */
export interface Modifiers {
  shiftKey: boolean
  metaKey: boolean
  ctrlKey: boolean
}

/**
 * The selected items of a grid. Call `selectByClick` after a click on an item. The functions stay the same between
 * renders, so a tile only renders again when it is selected or deselected.
 */
export function useImageSelection<T extends Selectable>() {
  const [selectedImages, setSelected] = useState<Selection<T>>(emptySelection)
  /** The key of the item at which `selectRange` starts. An index would be wrong after a change of the list. */
  const anchor = useRef<string | null>(null)

  const toggleSelection = useCallback((item: T) => {
    anchor.current = selectionKeyOf(item)
    setSelected((selection) =>
      selectionKeyOf(item) in selection
        ? withoutKeys(selection, [selectionKeyOf(item)])
        : withItems(selection, [item]),
    )
  }, [])

  const selectSingle = useCallback((item: T) => {
    anchor.current = selectionKeyOf(item)
    setSelected(withItems<T>(emptySelection, [item]))
  }, [])

  const selectRange = useCallback((item: T, list: readonly T[]) => {
    const placeOf = (key: string | null) => list.findIndex((other) => selectionKeyOf(other) === key)
    const to = placeOf(selectionKeyOf(item))
    if (to < 0) return
    let from = placeOf(anchor.current)
    if (from < 0) {
      anchor.current = selectionKeyOf(item)
      from = to
    }
    const items = list.slice(Math.min(from, to), Math.max(from, to) + 1)
    setSelected((selection) => withItems(selection, items))
  }, [])

  /** With Shift, selects a range. With Cmd or Ctrl, selects or deselects the item. Otherwise, selects only the item. */
  const selectByClick = useCallback(
    ({ shiftKey, metaKey, ctrlKey }: Modifiers, item: T, list: readonly T[]) => {
      if (shiftKey) selectRange(item, list)
      else if (metaKey || ctrlKey) toggleSelection(item)
      else selectSingle(item)
    },
    [selectRange, toggleSelection, selectSingle],
  )

  /**
   * Called while the user draws a rectangle: selects the items that it has reached and deselects those that it has
   * left.
   */
  const handleDragSelect = useCallback(
    (
      addedKeys: ReadonlyArray<string | number>,
      removedKeys: ReadonlyArray<string | number>,
      list: readonly T[],
    ) => {
      const byKey = new Map(addedKeys.length ? list.map((item) => [selectionKeyOf(item), item]) : [])
      const items = addedKeys.flatMap((key) => byKey.get(String(key)) ?? [])
      setSelected((selection) => withoutKeys(withItems(selection, items), removedKeys.map(String)))
    },
    [],
  )

  const deselect = useCallback((keys: readonly string[]) => {
    setSelected((selection) => withoutKeys(selection, keys))
  }, [])

  // Don't use a React transition here. While a transition is pending, React repeats later changes of the selection in
  // each render, so each render has a new selection object. An effect that depends on the selection and causes a render
  // would then run endlessly.
  const resetSelection = useCallback(() => {
    setSelected((selection) => (Object.keys(selection).length ? emptySelection : selection))
  }, [])

  return useMemo(
    () => ({
      selectedImages,
      selectedCount: Object.keys(selectedImages).length,
      isSelected: (item: T) => selectionKeyOf(item) in selectedImages,
      getSelectedArray: () => Object.values(selectedImages),
      toggleSelection,
      selectSingle,
      selectRange,
      selectByClick,
      handleDragSelect,
      deselect,
      resetSelection,
    }),
    [
      selectedImages,
      toggleSelection,
      selectSingle,
      selectRange,
      selectByClick,
      handleDragSelect,
      deselect,
      resetSelection,
    ],
  )
}
