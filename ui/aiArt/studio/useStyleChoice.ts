import { useState } from 'react'
import toast from 'react-hot-toast'
import type { PaintingMode } from '../../../shared/bridge/aiArt'
import { useStateKeptInHistory } from '../../window/history/useStateKeptInHistory'
import type { AiStyle } from '../aiArtApi'

/** The id of the style that is preselected for "Paint an idea". */
const defaultIdeaStyle = 'impressionist'
const highlightMs = 900

/**
 * The style for the next painting, and the panel in which the user chooses it. "Paint my photo" and "Paint an idea"
 * have a style each.
 */
export function useStyleChoice(styles: readonly AiStyle[], mode: PaintingMode) {
  const [ids, setIds] = useStateKeptInHistory<Record<PaintingMode, string | null>>('styles', () => ({
    photo: null,
    describe: defaultIdeaStyle,
  }))
  const [isPickerOpen, setPickerOpen] = useState(false)
  const [isStyleHighlighted, setStyleHighlighted] = useState(false)
  return {
    style: styles.find(({ id }) => id === ids[mode]) ?? null,
    isPickerOpen,
    setPickerOpen,
    isStyleHighlighted,
    chooseStyle(id: string) {
      setIds((before) => ({ ...before, [mode]: id }))
      setPickerOpen(false)
    },
    askForStyle() {
      toast('Choose a style first', { id: 'ai-choose-style' })
      setPickerOpen(true)
      setStyleHighlighted(true)
      setTimeout(() => setStyleHighlighted(false), highlightMs)
    },
  }
}
