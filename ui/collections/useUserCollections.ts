import { useEffect } from 'react'
import { useStoreActions, useStoreState } from '../appStore'

/**
 * Returns the user's collections and loads them if necessary. Until the account has answered, and if loading fails,
 * returns those that are already known. A component that can be hidden passes `isShown`, so that nothing is loaded
 * while it is hidden.
 */
export function useUserCollections(isShown = true) {
  const { collections, isLoading, hasLoaded, lastLoadFailureAt } = useStoreState(
    (state) => state.userCollections,
  )
  const hasResolvedSession = useStoreState((state) => state.auth.hasResolvedSession)
  const load = useStoreActions((actions) => actions.userCollections.loadUserCollections)
  const hasFailed = !hasLoaded && lastLoadFailureAt !== null
  const isWanted = isShown && hasResolvedSession && !isLoading && !hasLoaded
  useEffect(() => {
    if (isWanted) load().catch((error: unknown) => console.warn('Could not load the collections:', error))
    // If the last load has failed and another user signs in, only `hasFailed` changes. So it must be in this list for
    // the new user's collections to be loaded.
  }, [isWanted, hasFailed, load])
  // While the collections are loaded again, `isReady` stays true, because the known ones can still be used.
  const isReady = hasLoaded || hasFailed
  return { collections, isLoading, hasLoaded, hasFailed, isReady }
}
