import type { InitialEntry, Location } from 'react-router'
import { jsonStorage } from './jsonStorage'

interface LastPlace {
  run: string
  entry: InitialEntry
}

const KEY = 'lastPlace'

/** The most text to store. A collage can start with thousands of photos, which would fill the whole storage. */
const mostText = 500_000

/** Stores the current screen. If its state is too large, the previous one stays stored. */
export function rememberPlace({ pathname, search, state }: Location): void {
  const run = window.hostValues?.run
  if (!run) return
  const place: LastPlace = { run, entry: { pathname, search, state: state as unknown } }
  if (JSON.stringify(place).length <= mostText) jsonStorage.set(KEY, place)
}

/**
 * The first screen of a page. When a closed window is opened again, it has a new page, which shows the last screen. After
 * a reload and at the next start of Orvella, it is Home.
 */
export function firstPlace(): InitialEntry {
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  const last = jsonStorage.get<LastPlace | null>(KEY, null)
  return last && last.run === window.hostValues?.run && load?.type !== 'reload' ? last.entry : '/'
}
