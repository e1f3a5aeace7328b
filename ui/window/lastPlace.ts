import type { InitialEntry, Location } from 'react-router'
import { jsonStorage } from './jsonStorage'

interface LastPlace {
  run: string
  entry: InitialEntry
}

const KEY = 'lastPlace'

export function rememberPlace({ pathname, search, state }: Location): void {
  const run = window.hostValues?.run
  if (run)
    jsonStorage.set(KEY, { run, entry: { pathname, search, state: state as unknown } } satisfies LastPlace)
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
