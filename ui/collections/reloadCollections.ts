import { appStore } from '../store/appStore'

/**
 * Reads the collections again. Call this after files were saved. If reading fails, the old collections stay visible.
 */
export const reloadCollections = (): Promise<unknown> =>
  appStore
    .getActions()
    .userCollections.loadUserCollections()
    .catch((error: unknown) => console.warn('Could not reload the collections:', error))
