import { appStore } from '../appStore'

/**
 * Loads the collections again. Call this after saving files. If loading fails, this logs the error, and the old
 * collections stay visible. For some seconds after a failure, calls load nothing.
 */
export const tryToReloadCollections = (): Promise<unknown> =>
  appStore
    .getActions()
    .userCollections.loadUserCollections()
    .catch((error: unknown) => console.warn('Could not reload the collections:', error))
