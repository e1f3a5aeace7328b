import { useStoreState } from '../appStore'
import { isNotFullyLoaded } from './records/notFullyLoaded'
import type { UserCollection } from './userCollection'

/**
 * Whether the account's pictures of this collection couldn't be loaded. False while the collections are loaded for the
 * first time: until then, only the files on this computer are shown, but nothing has failed.
 */
export function useHasLoadFailed(collection: UserCollection): boolean {
  const hasEnded = useStoreState(
    ({ userCollections }) => userCollections.hasLoaded || userCollections.lastLoadFailureAt !== null,
  )
  return hasEnded && isNotFullyLoaded(collection)
}
