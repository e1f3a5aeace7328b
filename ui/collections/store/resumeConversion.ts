import { thunk } from 'easy-peasy'
import { AccountRowMatcher } from '../../../shared/artwork/accountRowMatcher'
import type { Artwork } from '../../../shared/artwork'
import { hostBridge } from '../../bridge'
import type { UserCollection } from '../userCollection'
import type { UserCollections } from './userCollections'
import { metadataForLibrary } from './libraryRequests'
import { findCollectionOrThrow } from './findCollectionOrThrow'

/**
 * Returns the pictures to download when a collection on the account is converted to files on this computer. Leaves out
 * pictures that were added on this computer, such as photos and crops, because their files are kept.
 */
function rowsWithoutOwnFile(collection: UserCollection): Artwork[] {
  const rows = collection.remoteImages
  const accountRows = new AccountRowMatcher(rows)
  const own = collection.localArtifacts.filter(({ sourceKind }) => sourceKind !== 'remote')
  const kept = new Set(own.flatMap((file) => accountRows.findAll(file)))
  return rows.filter((row) => !kept.has(row))
}

export const resumeCollectionConversion: UserCollections['resumeCollectionConversion'] = thunk(
  async (actions, { collectionId, localInputs = [], orientationMode }, { getState }) => {
    try {
      const collection = findCollectionOrThrow(getState().collections, collectionId)
      const state = await hostBridge.collections.resumeConversion({
        collectionId,
        remoteImages: rowsWithoutOwnFile(collection),
        localInputs,
        orientationMode,
        collectionMeta: metadataForLibrary(collection),
      })
      await actions.refreshCollectionDesktopState(collectionId)
      return state
    } catch (error) {
      console.error('Error resuming collection conversion:', error)
      throw error
    }
  },
)
