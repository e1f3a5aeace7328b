import { filterPickableCollections } from '../collections/pickableCollections'
import type { UserCollection } from '../collections/userCollection'
import type { WindowTv } from '../window/savedTvs'
import { appStore } from '../window/store/appStore'

type State = ReturnType<typeof appStore.getState>

/** A fresh page knows nothing yet, and an assistant would take that for an answer. */
function until(isReady: (state: State) => boolean): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (!isReady(appStore.getState())) return
      stop()
      resolve()
    }
    const stop = appStore.subscribe(look)
    look()
  })
}

export async function savedTvs(): Promise<WindowTv[]> {
  await until(({ tvManagement }) => tvManagement.isLoaded)
  return appStore.getState().tvManagement.selectedTVs
}

/** Those of the person's collections that take art. Where the first load has failed, this is another try. */
export async function loadPickableCollections(): Promise<UserCollection[]> {
  await until(({ auth }) => auth.hasResolvedSession)
  const { hasLoaded, isLoading } = appStore.getState().userCollections
  if (!hasLoaded && isLoading) await until(({ userCollections }) => !userCollections.isLoading)
  else if (!hasLoaded) await appStore.getActions().userCollections.loadUserCollections()
  return filterPickableCollections(appStore.getState().userCollections.collections)
}

export async function findCollectionForAssistant(id: unknown): Promise<UserCollection> {
  const collection = (await loadPickableCollections()).find((one) => one.id === id)
  if (collection) return collection
  throw new Error('No collection with that id. Use list_my_collections to see your collections.')
}
