import { useEffect, useRef } from 'react'
import { isCommandWithLetter } from '../isCommandWithLetter'
import { isDialogOpen } from '../isDialogOpen'

interface SelectionKeys {
  selectAll(): void
  clearSelection(): void
  isOff?: boolean
}

const textFields = 'input, textarea, select, [contenteditable]'

/**
 * Ctrl+A (on macOS ⌘A) selects all tiles of a grid, and Escape deselects them, wherever the focus is. Text fields and
 * dialogs use these keys themselves.
 */
export function useSelectAllAndClearShortcuts(options: SelectionKeys): void {
  const current = useRef(options)
  useEffect(() => {
    current.current = options
  })

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const { isOff, selectAll, clearSelection } = current.current
      const isTyping = event.target instanceof Element && event.target.closest(textFields)
      if (isOff || event.defaultPrevented || isTyping || isDialogOpen()) return
      if (event.key === 'Escape') clearSelection()
      if (!isCommandWithLetter(event, 'a')) return
      // Prevents the browser from selecting the text of the page.
      event.preventDefault()
      selectAll()
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [])
}
