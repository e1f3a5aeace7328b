import { useEffect, useState } from 'react'

/**
 * The time of the last request to rename for which a text field was opened. Requests stay in the window's history, so
 * the user can return to a screen with an old request. Such a request must not open the text field again.
 */
let answeredAt = performance.timeOrigin

/**
 * Returns whether the user is editing a name, and a function that changes this. Editing also starts with each new
 * `requestedAt`, which is the time in milliseconds at which the user chose to rename in a menu.
 */
export function useRenamingState(
  requestedAt = 0,
): [isEditing: boolean, setEditing: (isEditing: boolean) => void] {
  const [isEditing, setEditing] = useState(false)
  useEffect(() => {
    if (requestedAt <= answeredAt) return
    answeredAt = requestedAt
    setEditing(true)
  }, [requestedAt])
  return [isEditing, setEditing]
}
