import { withWorkUnderWay } from '../window/workUnderWay'
import { useObservable, Observable } from './observable'

const works = new Observable(0)

/**
 * Wraps work that sends pictures to a TV or changes what it shows. Until the work ends, closing the window only hides
 * it. Afterwards, open TV screens look for new pieces, also if the work has failed.
 */
export async function withConnectionInUse<T>(work: () => Promise<T>): Promise<T> {
  works.set(works.get() + 1)
  try {
    return await withWorkUnderWay(work)
  } finally {
    works.set(works.get() - 1)
  }
}

/** @internal Components use the hook below; tests ask this. */
export const isConnectionInUse = () => works.get() > 0

export const useConnectionInUse = () => useObservable(works) > 0
