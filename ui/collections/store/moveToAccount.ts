import { thunk } from 'easy-peasy'
import type { CollectionSummary } from '../../../shared/bridge/library'
import { hostBridge } from '../../bridge'
import { sessionStore } from '../../window/account/sessionStore'
import type { UserCollections } from './userCollections'
import { toUserMessage } from '../../window/toUserMessage'
import type { AccountCollection } from '../records/accountCollection'
import { userCollectionsApi } from '../userCollectionsApi'
import { assertLibraryWritable } from './libraryRequests'
import { createLibraryCollectionOnAccount } from './createOnAccount'
import { isMissingFromAccount } from '../records/missingFromAccount'

export interface Promotion {
  savedCollection: AccountCollection
  desktopSummary: CollectionSummary
}

/** Moves a collection of this computer to the account: creates it there, and gives its files to the new collection. */
export const promoteLocalOnlyCollection: UserCollections['promoteLocalOnlyCollection'] = thunk(
  async (_, { collection, userId, restoreMissing = false }) => {
    const isFit = restoreMissing ? isMissingFromAccount(collection) : collection.isLocalOnly
    if (!isFit || collection.isSystemCollection || !userId) return null
    const { sessionSignal } = sessionStore
    await assertLibraryWritable(collection)
    const { created: savedCollection, isNew } = await createLibraryCollectionOnAccount(
      collection,
      userId,
      restoreMissing,
    )
    try {
      const desktopSummary = await hostBridge.collections.promoteLocalOnly({
        sourceCollectionId: collection.id,
        targetCollectionId: savedCollection.id,
        userId: savedCollection.user_id || userId,
        restoreMissing,
      })
      await hostBridge.collections
        .keepCreationAttempt(collection.id, null)
        .catch((error: unknown) => console.warn('[UserCollections] Could not forget an attempt:', error))
      return { savedCollection, desktopSummary }
    } catch (error) {
      sessionSignal.throwIfAborted()
      if (isNew) {
        await userCollectionsApi.deleteCollection(savedCollection.id).catch((failure: Error) => {
          console.error('[UserCollections] Could not remove failed promotion target:', failure.message)
        })
      }
      throw error
    }
  },
)

export const restoreMissingCollection: UserCollections['restoreMissingCollection'] = thunk(
  async (actions, id, { getState, getStoreState }) => {
    const { isAuthenticated, user } = getStoreState().auth
    if (!isAuthenticated || !user?.id) throw new Error('Sign in to put this collection back in your account.')
    const collection = getState().collections.find((one) => one.id === id)
    if (!collection || !isMissingFromAccount(collection)) return collection ?? null
    try {
      const promotion = await actions.promoteLocalOnlyCollection({
        collection,
        userId: user.id,
        restoreMissing: true,
      })
      const collections = await actions.loadUserCollections({ force: true })
      return collections.find((one) => one.id === promotion?.savedCollection.id) ?? null
    } catch (error) {
      console.error('Error restoring collection to account:', error)
      throw new Error(toUserMessage(error, "Couldn't put this collection back in your account. Try again."))
    }
  },
)
