import { thunk } from 'easy-peasy'
import { SerialQueue } from '../../../shared/serialQueue'
import { sessionStore } from '../../window/account/sessionStore'
import { RequestFailure } from '../../window/requestFailure'
import type { UserCollections } from './userCollections'
import type { UserCollection } from '../userCollection'
import { CollectionLoad } from './collectionLoad'

/** The pause after a failed load. Until it ends, only calls with `force` ask the server again. */
const COLLECTIONS_LOAD_COOLDOWN_MS = 15_000

interface Turn {
  force: boolean
  result: Promise<UserCollection[]>
}

export function createCollectionLoads(): Pick<UserCollections, 'showLibrary' | 'loadUserCollections'> {
  /**
   * Loads run one after another. Each sign-in has its own queue, so that a new user's loads don't wait for the previous
   * user's loads.
   */
  let loads = {
    sessionSignal: sessionStore.sessionSignal,
    queue: new SerialQueue(),
    next: null as Turn | null,
  }

  const loadsOfSession = () => {
    if (loads.sessionSignal !== sessionStore.sessionSignal) {
      loads = { sessionSignal: sessionStore.sessionSignal, queue: new SerialQueue(), next: null }
    }
    return loads
  }

  const showLibrary: UserCollections['showLibrary'] = thunk((actions, userId, { getState }) => {
    const collections = () => getState().collections
    return loadsOfSession().queue.run(() =>
      new CollectionLoad({ actions, collections, userId }).addLibraryCollectionsToList(),
    )
  })

  const loadUserCollections: UserCollections['loadUserCollections'] = thunk((actions, payload, helpers) => {
    const { getState, getStoreState } = helpers
    const own = loadsOfSession()

    const load = async (force: boolean): Promise<UserCollection[]> => {
      const { hasResolvedSession, user } = getStoreState().auth
      if (!hasResolvedSession || own.sessionSignal.aborted) return []
      const { lastLoadFailureAt } = getState()
      const isResting =
        lastLoadFailureAt !== null && Date.now() - lastLoadFailureAt < COLLECTIONS_LOAD_COOLDOWN_MS
      if (isResting && !force) return getState().collections

      actions.setLoading(true)
      const collections = () => getState().collections
      const run = new CollectionLoad({ actions, collections, userId: user?.id ?? null })
      try {
        await run.loadAndSyncAll()
        actions.setLastLoadFailureAt(null)
        actions.setHasLoaded(true)
        return collections()
      } catch (error) {
        if (own.sessionSignal.aborted) return []
        const hasExpired = error instanceof RequestFailure && error.status === 401
        if (hasExpired) {
          console.log(
            '[UserCollections] Auth expired while loading collections; waiting for a fresh session before retrying.',
          )
        } else console.error('[UserCollections] Could not load collections:', error)
        await run.addLibraryCollectionsToList()
        actions.setLastLoadFailureAt(Date.now())
        actions.setHasLoaded(false)
        return hasExpired ? [] : collections()
      } finally {
        if (loads === own) actions.setLoading(false)
      }
    }

    // All calls that arrive before a load begins share that load.
    own.next ??= {
      force: false,
      result: own.queue.run(() => {
        const { force } = own.next!
        own.next = null
        return load(force)
      }),
    }
    own.next.force ||= Boolean(payload?.force)
    return own.next.result
  })

  return { showLibrary, loadUserCollections }
}
