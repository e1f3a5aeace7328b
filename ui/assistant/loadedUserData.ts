import { filterPickableCollections } from '../collections/pickableCollections'
import { collectionsById, type UserCollection } from '../collections/userCollection'
import type { WindowTv } from '../window/savedTvs'
import { appStore } from '../appStore'
import { untilStoreSays } from '../store/untilStoreSays'

// The store of a new page is still empty. So the functions in this file wait until it is filled. Otherwise, an AI app
// would be told that the user has no TVs or collections.

export async function loadSavedTvs(): Promise<WindowTv[]> {
  await untilStoreSays(({ tvManagement }) => tvManagement.isLoaded)
  return appStore.getState().tvManagement.selectedTVs
}

/** The collections that the user can choose in dialogs. Loads them first if necessary. */
export async function loadPickableCollections(): Promise<UserCollection[]> {
  await untilStoreSays(({ auth }) => auth.hasResolvedSession)
  const { hasLoaded, isLoading } = appStore.getState().userCollections
  if (!hasLoaded && isLoading) await untilStoreSays(({ userCollections }) => !userCollections.isLoading)
  else if (!hasLoaded) await appStore.getActions().userCollections.loadUserCollections()
  return filterPickableCollections(appStore.getState().userCollections.collections)
}

/** The longest time to ask the account for changes, in milliseconds. AI apps give up after a minute. */
const REFRESH_MS = 5_000

/**
 * Like `loadPickableCollections`, but first asks the account for changes by other devices, because the user may not
 * have looked at the window for days. Always returns all collections, but with `idsToRefresh` only asks for changes to
 * these.
 */
export async function loadLatestCollections(idsToRefresh?: string[]): Promise<UserCollection[]> {
  const collections = await loadPickableCollections()
  if (!appStore.getState().auth.isAuthenticated) return collections
  const isLate = new Promise((resolve) => setTimeout(resolve, REFRESH_MS))
  await Promise.race([
    appStore.getActions().userCollections.refreshCollectionsFromAccount(idsToRefresh),
    isLate,
  ])
  return filterPickableCollections(appStore.getState().userCollections.collections)
}

/** Returns the user's collection with this id. If there is none, throws an error that the AI app can read. */
export async function findCollectionForAssistant(id: unknown): Promise<UserCollection> {
  const collectionId = String(id)
  const collection = collectionsById(await loadLatestCollections([collectionId])).get(collectionId)
  if (collection) return collection
  throw new Error('No collection with that id. Use list_my_collections to see your collections.')
}
