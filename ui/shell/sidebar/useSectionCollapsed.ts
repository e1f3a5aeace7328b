/*
 * Stores the ids of collapsed sidebar sections as one list, in which a missing id means expanded.
 */
import { useState } from 'react'
import { jsonStorage } from '../../window/jsonStorage'

const key = 'sidebar.collapsedSections'

type SectionId = 'tvs' | 'walls' | 'collections' | 'connections'

export function readCollapsedSections(): Set<string> {
  const ids = jsonStorage.get<unknown>(key, [])
  // Anything stored that isn't an array counts as nothing collapsed.
  return new Set(Array.isArray(ids) ? ids : [])
}

/** Whether a section is collapsed. The state is kept for the next start. */
export function useSectionCollapsed(id: SectionId): [isCollapsed: boolean, toggle: () => void] {
  const [isCollapsed, setCollapsed] = useState(() => readCollapsedSections().has(id))
  const toggle = () => {
    // Reads the list again, because other sections may have changed it since this one was
    // rendered.
    const ids = readCollapsedSections()
    if (isCollapsed) ids.delete(id)
    else ids.add(id)
    jsonStorage.set(key, [...ids])
    setCollapsed(!isCollapsed)
  }
  return [isCollapsed, toggle]
}
