import { useEffect, useState } from 'react'

/** When the last answered request was made. Whoever comes back to a place still finds there what once led to it. */
let answeredAt = 0

/** Whether a name is being changed. A new time opens it, too: that of a menu's request, in milliseconds. */
export function useRenaming(requestedAt = 0) {
  const [isEditing, setEditing] = useState(false)
  useEffect(() => {
    if (requestedAt <= answeredAt) return
    answeredAt = requestedAt
    setEditing(true)
  }, [requestedAt])
  return [isEditing, setEditing] as const
}
