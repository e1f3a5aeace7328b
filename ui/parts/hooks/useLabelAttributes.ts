import { createContext, useContext } from 'react'

interface RowTexts {
  label: string
  description: string | undefined
}

/** The ids of the title and the description of the Row around a control. Null outside a Row. */
export const RowTextsContext = createContext<RowTexts | null>(null)

/** The ARIA attributes that label a control for screen readers: its own label, or the texts of the Row around it. */
export function useLabelAttributes(label: string | undefined) {
  const row = useContext(RowTextsContext)
  if (label) return { 'aria-label': label }
  return { 'aria-labelledby': row?.label, 'aria-describedby': row?.description }
}
