import { appStore } from '../window/store/appStore'

/** Call after files were saved. If reading the collections fails, the old ones stay visible. */
export const reloadCollections = (): Promise<unknown> =>
  appStore
    .getActions()
    .userCollections.loadUserCollections()
    .catch((error: unknown) => console.warn('Could not reload the collections:', error))
