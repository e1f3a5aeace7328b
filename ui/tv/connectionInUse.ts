import { withWorkUnderWay } from '../window/workUnderWay'
import { useWatched, Watched } from './watched'

const works = new Watched(0)

/**
 * Marks the main TV connection as needed by this page for as long as the work runs, on failure too. Open TV
 * screens leave the connection alone meanwhile. Wrap everything from the choice of the TV to the last upload or
 * show, `ensureTvConnected` and the preparing in between included.
 */
export async function withConnectionInUse<T>(work: () => Promise<T>): Promise<T> {
  works.set(works.get() + 1)
  try {
    return await withWorkUnderWay(work)
  } finally {
    works.set(works.get() - 1)
  }
}

export const isConnectionInUse = () => works.get() > 0

/** As `isConnectionInUse`, for components. */
export const useConnectionInUse = () => useWatched(works) > 0
