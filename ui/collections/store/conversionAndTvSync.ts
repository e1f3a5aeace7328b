/*
 * Passes requests about a collection to the host through `hostBridge`: resuming its conversion to
 * local files, and starting, listing, canceling and checking syncs to a TV. Conversion and sync
 * first look the collection up in the store, because the host is given its account rows along with
 * the id. Requests that change something log an error and throw it again, so the caller must
 * handle it. The two queries log it and return an empty result instead.
 */
import { thunk } from 'easy-peasy'
import type { Artwork } from '../../../shared/artwork'
import { AccountRowMatcher } from '../../../shared/accountRowMatcher'
import { hostBridge } from '../../bridge'
import type { UserCollections } from './userCollections'
import { isLocalOnlyCollection } from '../libraryRecords'
import { isMissingFromAccount, missingFromAccountMessage } from '../missingFromAccount'
import { accountRowsOf, type UserCollection } from '../userCollection'
import { notFullyLoadedMessage } from './accountRecords'
import { metadataForLibrary } from './libraryRequests'

/**
 * Throws for an unknown id, so callers can use the result unchecked. They call it inside their
 * `try`, which logs this error like a failure of the host.
 */
function find(collections: UserCollection[], id: string): UserCollection {
  const collection = collections.find((one) => one.id === id)
  if (!collection) throw new Error('Collection not found')
  return collection
}

/**
 * Returns the pictures to download when a collection on the account is converted to files on this computer. Leaves out
 * pictures that were added on this computer, such as photos and crops, because their files are kept.
 */
function rowsWithoutOwnFile(collection: UserCollection): Artwork[] {
  const rows = accountRowsOf(collection)
  const accountRows = new AccountRowMatcher(rows)
  const own = collection.localArtifacts.filter(({ sourceKind }) => sourceKind !== 'remote')
  // One file can match several rows, and all of them are left out. With rows A, B and C and a
  // photo that matches B, the result is A and C. A file of the kind `remote` doesn't count, so its
  // row stays in the list.
  const kept = new Set(own.flatMap((file) => accountRows.findAll(file)))
  return rows.filter((row) => !kept.has(row))
}

export const resumeCollectionConversion: UserCollections['resumeCollectionConversion'] = thunk(
  async (actions, { collectionId, localInputs = [], orientationMode }, { getState }) => {
    try {
      const collection = find(getState().collections, collectionId)
      const state = await hostBridge.collections.resumeConversion({
        collectionId,
        remoteImages: rowsWithoutOwnFile(collection),
        localInputs,
        orientationMode,
        collectionMeta: metadataForLibrary(collection),
      })
      // Must wait for the host, so that the refresh reads the state after the call. If the refresh
      // fails, the whole action fails, although the host has already answered.
      await actions.refreshCollectionDesktopState(collectionId)
      return state
    } catch (error) {
      console.error('Error resuming collection conversion:', error)
      throw error
    }
  },
)

export const applyCollectionToTv: UserCollections['applyCollectionToTv'] = thunk(
  async (actions, request, { getState, getStoreState }) => {
    const { collectionId, tvKey, resume = false, clearExisting = false, clearScope = null } = request
    try {
      const collection = find(getState().collections, collectionId)
      // Comes before the general check, which also covers `serverRowMissing` and would hide this
      // more specific message.
      if (isMissingFromAccount(collection)) {
        throw new Error(missingFromAccountMessage(collection, 'sync it to a TV'))
      }
      // A collection can't be synced while some of its pictures are unknown, because the sync could remove them from
      // the TV.
      const isIncomplete = collection.imagesLoadFailed || collection.serverRowMissing
      if (isIncomplete && !isLocalOnlyCollection(collection)) {
        throw new Error(notFullyLoadedMessage)
      }
      // `await` is needed here, because without it a rejection would bypass the `catch` below.
      return await hostBridge.collections.applyCollectionToConnectedTv({
        collectionId,
        tvKey,
        resume,
        clearExisting,
        clearScope,
        orientationMode: getStoreState().orientationMode.value || 'landscape',
        remoteImages: accountRowsOf(collection),
      })
    } catch (error) {
      console.error('Error applying collection to TV:', error)
      throw error
    }
  },
)

export const getActiveTvSyncs: UserCollections['getActiveTvSyncs'] = thunk(async () => {
  try {
    const syncs = await hostBridge?.collections.getActiveTvSyncs()
    // Without a bridge, `syncs` is undefined and the list is empty, just as after an error.
    return Array.isArray(syncs) ? syncs : []
  } catch (error) {
    console.error('Error listing active TV syncs:', error)
    return []
  }
})

export const cancelCollectionTvSync: UserCollections['cancelCollectionTvSync'] = thunk(
  async (actions, target) => {
    try {
      return await hostBridge.collections.cancelCollectionTvSync(target)
    } catch (error) {
      console.error('Error canceling collection TV sync:', error)
      throw error
    }
  },
)

export const getCollectionTvSyncStatus: UserCollections['getCollectionTvSyncStatus'] = thunk(
  async (_, { collectionId, tvKey }) => {
    try {
      return await hostBridge.collections.getTvSyncStatus(collectionId, tvKey)
    } catch (error) {
      console.error('Error getting collection TV sync status:', error)
      return null
    }
  },
)
