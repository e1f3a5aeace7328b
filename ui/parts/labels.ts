import { createContext, useContext } from 'react'

interface RowTexts {
  label: string
  description: string | undefined
}

/** Ids of the texts of the row that a control stands in. */
export const RowTextsContext = createContext<RowTexts | null>(null)

/** A control is named by its own label, else by the row around it. */
export function useLabel(label: string | undefined) {
  const row = useContext(RowTextsContext)
  if (label) return { 'aria-label': label }
  return { 'aria-labelledby': row?.label, 'aria-describedby': row?.description }
}
