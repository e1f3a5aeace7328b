import type { InitialEntry, Location } from 'react-router'
import { jsonStorage } from './jsonStorage'

interface LastPlace {
  run: string
  entry: InitialEntry
}

const KEY = 'lastPlace'

/** The thousands of photos that a collage can begin with would fill the storage, and nothing else could be kept. */
const mostText = 500_000

/** A place that holds too much isn't remembered; the window then comes back to the one before. */
export function rememberPlace({ pathname, search, state }: Location): void {
  const run = window.hostValues?.run
  if (!run) return
  const place: LastPlace = { run, entry: { pathname, search, state: state as unknown } }
  if (JSON.stringify(place).length <= mostText) jsonStorage.set(KEY, place)
}

/**
 * Where a window begins. One that was closed comes back as it was, though with another page; after a reload and at the
 * next start it begins at home.
 */
export function firstPlace(): InitialEntry {
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  const last = jsonStorage.get<LastPlace | null>(KEY, null)
  return last && last.run === window.hostValues?.run && load?.type !== 'reload' ? last.entry : '/'
}
