import type { UserCollection } from '../userCollection'
import { getCollectionDisplayImageCount } from './collectionDisplayImages'
import { isLocalOnlyCollection } from './libraryRecords'

/** Whether a collection is on the account, as far as the window knows. */
export const isOnAccount = (collection: UserCollection): boolean =>
  !isLocalOnlyCollection(collection) && !collection.serverRowMissing

/**
 * Whether the account has pictures of this collection that couldn't be loaded. False if the collection was deleted from
 * the account: all that is left of it is on this computer.
 */
export const isNotFullyLoaded = (collection: UserCollection): boolean =>
  Boolean(collection.imagesLoadFailed) && isOnAccount(collection)

/**
 * If no picture of a collection is known, marks it as not loaded. Used when the account couldn't be read: another
 * device may have filled the collection, so it must not be called empty.
 */
export function withLoadFailureIfEmpty(collection: UserCollection): UserCollection {
  const { userId, imagesLoadFailed } = collection
  const isEmpty = getCollectionDisplayImageCount(collection) === 0
  if (!isEmpty || imagesLoadFailed || !userId || !isOnAccount(collection)) return collection
  return { ...collection, imagesLoadFailed: true }
}

/**
 * The count beside a collection's name. Null if the collection may only seem to be empty, because it isn't loaded or
 * the library's drive is disconnected.
 */
export const pictureCountToShow = (collection: UserCollection): number | null =>
  getCollectionDisplayImageCount(collection) ||
  (isNotFullyLoaded(collection) || collection.isLibraryAway ? null : 0)

export const notFullyLoadedTitle = "Couldn't load this collection's images"
/** The message if an action needs all pictures of a collection, but some couldn't be loaded. */
export const notFullyLoadedMessage = `${notFullyLoadedTitle} from the server. Check your connection and try again.`
