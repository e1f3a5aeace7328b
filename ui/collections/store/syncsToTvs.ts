import { thunk } from 'easy-peasy'
import { hostBridge } from '../../bridge'
import type { UserCollections } from './userCollections'
import { isLocalOnlyCollection } from '../records/libraryRecords'
import { isMissingFromAccount, missingFromAccountMessage } from '../records/missingFromAccount'
import { notFullyLoadedMessage } from '../records/notFullyLoaded'
import { findCollectionOrThrow } from './findCollectionOrThrow'

export const applyCollectionToTv: UserCollections['applyCollectionToTv'] = thunk(
  async (actions, request, { getState, getStoreState }) => {
    const { collectionId, tvKey, resume = false, clearExisting = false, clearScope = null } = request
    try {
      const collection = findCollectionOrThrow(getState().collections, collectionId)
      if (isMissingFromAccount(collection)) {
        throw new Error(missingFromAccountMessage(collection, 'sync it to a TV'))
      }
      // A collection can't be synced while some of its pictures are unknown, because the sync could remove them from
      // the TV.
      const isIncomplete = collection.imagesLoadFailed || collection.serverRowMissing
      if (isIncomplete && !isLocalOnlyCollection(collection)) {
        throw new Error(notFullyLoadedMessage)
      }
      return await hostBridge.collections.applyCollectionToConnectedTv({
        collectionId,
        tvKey,
        resume,
        clearExisting,
        clearScope,
        orientationMode: getStoreState().orientationMode.value || 'landscape',
        remoteImages: collection.remoteImages,
      })
    } catch (error) {
      console.error('Error applying collection to TV:', error)
      throw error
    }
  },
)

export const getActiveTvSyncs: UserCollections['getActiveTvSyncs'] = thunk(async () => {
  try {
    return await hostBridge.collections.getActiveTvSyncs()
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
