import { useEffect } from 'react'
import { useStoreActions, useStoreState } from '../window/store/appStore'

/**
 * The user's collections, loaded if need be. When the account is out of reach, those that are known will do. A part
 * that isn't always on the screen asks for them only while it is.
 */
export function useCollections(isShown = true) {
  const { collections, isLoading, hasLoaded, lastLoadFailureAt } = useStoreState(
    (state) => state.userCollections,
  )
  const hasResolvedSession = useStoreState((state) => state.auth.hasResolvedSession)
  const load = useStoreActions((actions) => actions.userCollections.loadUserCollections)
  const hasFailed = !hasLoaded && lastLoadFailureAt !== null
  const isWanted = isShown && hasResolvedSession && !isLoading && !hasLoaded
  useEffect(() => {
    if (isWanted) load().catch((error: unknown) => console.warn('Could not load the collections:', error))
    // `hasFailed`: after a failed load, another user's arrival changes nothing else here.
  }, [isWanted, hasFailed, load])
  return { collections, isLoading, hasLoaded, hasFailed, isReady: !isLoading && (hasLoaded || hasFailed) }
}
