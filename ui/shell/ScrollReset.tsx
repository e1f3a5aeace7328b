import { useLocation } from 'react-router'
import { useMainScrollReset } from '../window/useMainScrollReset'

/** Scrolls to the top when another screen opens, unless it opens at a section. Then the screen scrolls there itself. */
export function ScrollReset() {
  const { pathname, search, state } = useLocation()
  const opensAtSection = Boolean((state as { section?: string } | null)?.section)
  return opensAtSection ? null : <ScrollToTop place={pathname + search} />
}

function ScrollToTop({ place }: { place: string }) {
  useMainScrollReset(place)
  return null
}
