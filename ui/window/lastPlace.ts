import type { InitialEntry, Location } from 'react-router'
import { jsonStorage } from './jsonStorage'

interface LastPlace {
  run: string
  entry: InitialEntry
}

const KEY = 'lastPlace'

/**
 * The maximum length of the stored text. The state of a collage can contain thousands of photos, which would fill the
 * whole storage.
 */
const mostText = 500_000

/** Stores the current screen. If its state is too large, the previous one stays stored. */
export function rememberPlace({ pathname, search, state }: Location): void {
  const run = window.hostValues?.run
  if (!run) return
  const place: LastPlace = { run, entry: { pathname, search, state: state as unknown } }
  if (JSON.stringify(place).length <= mostText) jsonStorage.set(KEY, place)
}

/**
 * The screen that a new page shows first. If the user has closed the window and opens it again, that is the last
 * screen. After a reload and at the next start of Orvella, it is Home.
 */
export function firstPlace(): InitialEntry {
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  const last = jsonStorage.get<LastPlace | null>(KEY, null)
  return last && last.run === window.hostValues?.run && load?.type !== 'reload' ? last.entry : '/'
}
