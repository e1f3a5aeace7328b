import { useEffect, useRef } from 'react'
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useNavigate } from 'react-router'
import { IconButton } from '../../parts/IconButton'
import { isDialogOpen } from '../../parts/isDialogOpen'
import { useCanStepInHistory } from '../../window/history/navigation'

export function HistoryButtons() {
  const navigate = useNavigate()
  const canStep = { '-1': useCanStepInHistory(-1), '1': useCanStepInHistory(1) }
  useHistoryShortcuts((step) => {
    if (canStep[step]) void navigate(step)
  })
  return (
    <>
      <IconButton
        label="Go back"
        icon={<ChevronLeft />}
        disabled={!canStep[-1]}
        onClick={() => void navigate(-1)}
      />
      <IconButton
        label="Go forward"
        icon={<ChevronRight />}
        disabled={!canStep[1]}
        onClick={() => void navigate(1)}
      />
    </>
  )
}

/**
 * Calls `onStep` when the user presses a mouse's button for "back" or "forward", or the shortcut that browsers have for
 * it. The browser itself can't go back, because the window's history isn't the history of its page.
 */
function useHistoryShortcuts(onStep: (step: -1 | 1) => void): void {
  const current = useRef(onStep)
  useEffect(() => {
    current.current = onStep
  })
  useEffect(() => {
    const onInput = (event: MouseEvent | KeyboardEvent) => {
      const step = event instanceof MouseEvent ? stepOfMouseButton(event) : stepOfKey(event)
      if (!step || event.defaultPrevented || isDialogOpen()) return
      event.preventDefault()
      current.current(step)
    }
    window.addEventListener('mouseup', onInput)
    window.addEventListener('keydown', onInput)
    return () => {
      window.removeEventListener('mouseup', onInput)
      window.removeEventListener('keydown', onInput)
    }
  }, [])
}

const stepOfMouseButton = ({ button }: MouseEvent) => (button === 3 ? -1 : button === 4 ? 1 : null)

const textFields = 'input:not([type="radio"], [type="checkbox"], [type="range"]), textarea, [contenteditable]'

function stepOfKey({ key, altKey, metaKey, target }: KeyboardEvent): -1 | 1 | null {
  // Ignores Alt and an arrow key in text fields, where they move the cursor by a word on macOS.
  const isAlt = altKey && !(target instanceof Element && target.closest(textFields))
  if ((isAlt && key === 'ArrowLeft') || (metaKey && key === '[')) return -1
  if ((isAlt && key === 'ArrowRight') || (metaKey && key === ']')) return 1
  return null
}
