import { appStore } from '../appStore'

/** Loads the collections again. Call this after saving files. If loading fails, the old collections stay visible. */
export const reloadCollections = (): Promise<unknown> =>
  appStore
    .getActions()
    .userCollections.loadUserCollections()
    .catch((error: unknown) => console.warn('Could not reload the collections:', error))
