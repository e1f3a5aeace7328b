import { thunk } from 'easy-peasy'
import type { Artwork } from '../../../shared/artwork'
import { AccountRowMatcher } from '../../../shared/accountRowMatcher'
import { hostBridge } from '../../bridge'
import { isNotFound } from '../../window/requestFailure'
import type { UserCollections } from './userCollections'
import { userCollectionsApi } from '../userCollectionsApi'
import { toReproducibleReference } from '../accountImageRecords'
import { accountRowsOf, type UserCollection } from '../userCollection'
import { isOnAccount, readAccountPicturesOfCollection } from './accountRecords'
import { assertLibraryWritable } from './libraryRequests'

/**
 * Waits for a deletion. Ignores the error that the object doesn't exist, because another device may have deleted it
 * first.
 */
async function ignoreNotFound(removal: Promise<unknown>): Promise<void> {
  try {
    await removal
  } catch (error) {
    if (!isNotFound(error)) throw error
  }
}

export const deleteCollection: UserCollections['deleteCollection'] = thunk(
  async (actions, id, { getState, getStoreActions }) => {
    try {
      const collection = getState().collections.find((one) => one.id === id)
      if (collection?.isProtected) throw new Error('This collection cannot be deleted.')
      if (collection?.userId && isOnAccount(collection)) {
        await assertLibraryWritable(collection)
        await ignoreNotFound(userCollectionsApi.deleteCollection(id))
      }
      await hostBridge?.collections.deleteDesktopState(id)
      actions.removeCollection(id)
      getStoreActions().community.removeItem(id)
    } catch (error) {
      console.error('Error deleting collection:', error)
      throw error
    }
  },
)

export const removeImageThunk: UserCollections['removeImageThunk'] = thunk(
  async (actions, { collectionId, image }, { getState }) => {
    try {
      const find = () => getState().collections.find((one) => one.id === collectionId)
      const collection = find()
      const isOnline = collection !== undefined && isOnAccount(collection)
      const file = image.assetId ? image : null
      if (file && isOnline) await assertLibraryWritable(collection)

      const removeRow = async (): Promise<boolean> => {
        const rowId = file ? isOnline && (await rowIdToDeleteWith(file, find() ?? collection)) : image.id
        if (!rowId) return false
        if (isOnline)
          await ignoreNotFound(userCollectionsApi.removeImageFromCollection(collectionId, String(rowId)))
        actions.removeImageFromCollection({ collectionId, rowId })
        return true
      }
      const hadRow = await removeRow()
      if (file?.assetId) await hostBridge.collections.removeLocalArtifact(collectionId, file.assetId)
      await actions.refreshCollectionDesktopState(collectionId)
      // If the file was added a moment ago, the account may have got a row for it since the first check. So this looks
      // for a row again.
      if (file && !hadRow) await removeRow()
      return true
    } catch (error) {
      console.error('Error removing image from collection:', error)
      throw error
    }
  },
)

/**
 * The id of the account's row that must be deleted together with a file. Null if the file has no row, or if another
 * file needs the same row.
 */
async function rowIdToDeleteWith(file: Artwork, collection: UserCollection): Promise<Artwork['id']> {
  let accountRows = new AccountRowMatcher(accountRowsOf(collection))
  if (!accountRows.findBest(file) && toReproducibleReference(file)) {
    // The account may have a row that the window doesn't know, for example because the window couldn't read the
    // collection. So the rows are read again. If this throws, nothing is removed: a row that stayed would bring the
    // picture back.
    const { images } = await readAccountPicturesOfCollection(collection.id, [])
    accountRows = new AccountRowMatcher(images)
  }
  const row = accountRows.findBest(file)?.row
  if (!row) return null
  const others = collection.localArtifacts.filter(({ assetId }) => assetId !== file.assetId)
  return others.some((other) => accountRows.findAll(other).includes(row)) ? null : row.id
}
