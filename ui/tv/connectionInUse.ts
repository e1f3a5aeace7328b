import { withWorkUnderWay } from '../window/workUnderWay'
import { useWatched, Watched } from './watched'

const works = new Watched(0)

/**
 * Wraps work that sends pictures to a TV or changes what it shows. The page stays until the work has ended, and open TV
 * screens look for new pieces then, also after a failure.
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
