import { withPageKeptOpen } from '../window/withPageKeptOpen'
import { useObservable, Observable } from '../parts/observable'

const runningChanges = new Observable(0)

/**
 * Wraps work that changes the art on a TV, or what the TV shows. Closing the window doesn't interrupt the work (see
 * `withPageKeptOpen`). When all such work has ended, even with an error, open TV screens read their lists of art again.
 */
export async function runTvArtChange<T>(work: () => Promise<T>): Promise<T> {
  runningChanges.set(runningChanges.get() + 1)
  try {
    return await withPageKeptOpen(work)
  } finally {
    runningChanges.set(runningChanges.get() - 1)
  }
}

/** @internal Only for tests. Components use `useIsAnyTvArtChangeUnderWay`. */
export const isAnyTvArtChangeUnderWay = () => runningChanges.get() > 0

export const useIsAnyTvArtChangeUnderWay = () => useObservable(runningChanges) > 0
