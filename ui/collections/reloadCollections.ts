import { appStore } from '../window/store/appStore'

/** After files have been saved. When the collections can't be read, those that are known stay in sight. */
export const reloadCollections = (): Promise<unknown> =>
  appStore
    .getActions()
    .userCollections.loadUserCollections()
    .catch((error: unknown) => console.warn('Could not reload the collections:', error))
