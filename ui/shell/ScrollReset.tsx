import { useLocation } from 'react-router'
import { useMainScrollReset } from '../window/useMainScrollReset'

/** Scrolls to the top when another screen opens. */
export function ScrollReset() {
  const { pathname, search } = useLocation()
  useMainScrollReset(pathname, search)
  return null
}
