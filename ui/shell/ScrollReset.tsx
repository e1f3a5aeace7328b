import { useLocation } from 'react-router'
import { useMainScrollReset, useScrollMemory } from '../window/useMainScrollReset'

/**
 * Scrolls to the top when another screen opens. After "Go back", scrolls to where the user left the screen. A screen
 * that opens at a section scrolls there itself.
 */
export function ScrollReset() {
  const { pathname, search, state } = useLocation()
  const opensAtSection = Boolean((state as { section?: string } | null)?.section)
  return (
    <>
      <ScrollMemory opensAtSection={opensAtSection} />
      {!opensAtSection && <ScrollToStart place={pathname + search} />}
    </>
  )
}

function ScrollMemory({ opensAtSection }: { opensAtSection: boolean }) {
  useScrollMemory(opensAtSection)
  return null
}

function ScrollToStart({ place }: { place: string }) {
  useMainScrollReset(place)
  return null
}
