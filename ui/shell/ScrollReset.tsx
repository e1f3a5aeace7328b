import { useLocation } from 'react-router'
import { useMainScrollReset } from '../window/useMainScrollReset'

/** A new screen starts at its top. */
export function ScrollReset() {
  const { pathname, search } = useLocation()
  useMainScrollReset(pathname, search)
  return null
}
