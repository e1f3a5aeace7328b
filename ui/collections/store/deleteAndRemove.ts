import { thunk } from 'easy-peasy'
import type { Artwork } from '../../../shared/artwork'
import { AccountRowMatcher } from '../../../shared/artwork/accountRowMatcher'
import { mapConcurrently } from '../../../shared/mapConcurrently'
import { hostBridge } from '../../bridge'
import { isNotFound } from '../../window/requestFailure'
import type { UserCollections } from './userCollections'
import { userCollectionsApi } from '../userCollectionsApi'
import { toReproducibleReference } from '../records/accountImageRecords'
import type { UserCollection } from '../userCollection'
import { isOnAccount } from '../records/notFullyLoaded'
import { readAccountPicturesOfCollection } from './readAccount'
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
      await hostBridge.collections.deleteDesktopState(id)
      actions.removeCollection(id)
      getStoreActions().community.removeItem(id)
    } catch (error) {
      console.error('Error deleting collection:', error)
      throw error
    }
  },
)

export const removeImageThunk: UserCollections['removeImageThunk'] = thunk(
  async (actions, { collectionId, image }) => {
    const failures = await actions.removeImages({ collectionId, images: [image] })
    if (failures.has(image)) throw failures.get(image)
    return true
  },
)

/**
 * How many pictures are removed together. After each group, the collection is read and shown again, which takes long if
 * it is large.
 */
const groupSize = 50

/** How many pictures are deleted on the account at the same time. */
const deletionsAtOnce = 6

export const removeImages: UserCollections['removeImages'] = thunk(
  async (actions, { collectionId, images }, { getState }) => {
    const failures = new Map<Artwork, unknown>()
    const fail = (image: Artwork, error: unknown) => {
      console.error('Error removing image from collection:', error)
      failures.set(image, error)
    }
    const find = () => getState().collections.find((one) => one.id === collectionId)

    const removeGroup = async (group: Artwork[]) => {
      const collection = find()
      const isOnline = collection !== undefined && isOnAccount(collection)
      const files = group.filter(({ assetId }) => assetId)
      if (files.length > 0 && isOnline) await assertLibraryWritable(collection)

      /**
       * Deletes the rows of these pictures, which are the account's records of them. Returns the pictures that have no
       * row.
       */
      const removeRows = async (wanted: Artwork[]): Promise<Artwork[]> => {
        const rowIdOfFile = isOnline ? await createRowFinder(wanted, find() ?? collection) : () => null
        const rowIdOf = (image: Artwork) => (image.assetId ? rowIdOfFile(image) : image.id)
        const [having, lacking] = [wanted.filter(rowIdOf), wanted.filter((image) => !rowIdOf(image))]
        await mapConcurrently(deletionsAtOnce, having, async (image) => {
          const rowId = rowIdOf(image)
          try {
            if (isOnline)
              await ignoreNotFound(userCollectionsApi.removeImageFromCollection(collectionId, String(rowId)))
            actions.removeImageFromCollection({ collectionId, rowId })
          } catch (error) {
            fail(image, error)
          }
        })
        return lacking
      }
      const withoutRow = await removeRows(group)
      const assetIds = files.flatMap((file) => (failures.has(file) ? [] : String(file.assetId)))
      if (assetIds.length > 0) await hostBridge.collections.removeLocalArtifact(collectionId, ...assetIds)
      await actions.refreshCollectionDesktopState(collectionId)
      // If a file was added a moment ago, the account may have got a row for it since the first check. So this looks
      // for a row again.
      if (withoutRow.length > 0) await removeRows(withoutRow)
    }

    for (let start = 0; start < images.length; start += groupSize) {
      const group = images.slice(start, start + groupSize)
      await removeGroup(group).catch((error: unknown) => group.forEach((image) => fail(image, error)))
    }
    return failures
  },
)

/**
 * Returns a function that finds the id of the account's row that must be deleted together with a file. It returns null
 * if the file has no row, or if the row also belongs to a file that isn't in `removed`.
 */
async function createRowFinder(
  removed: readonly Artwork[],
  collection: UserCollection,
): Promise<(file: Artwork) => Artwork['id']> {
  const files = removed.filter(({ assetId }) => assetId)
  let accountRows = new AccountRowMatcher(collection.remoteImages)
  if (files.some((file) => !accountRows.findConfirmedOrFirst(file) && toReproducibleReference(file))) {
    // The account may have rows that the window doesn't know, for example because the window couldn't read the
    // collection. So the rows are read again. If this throws, nothing is removed: a row that stayed would bring its
    // picture back.
    const { images } = await readAccountPicturesOfCollection(collection.id, [])
    accountRows = new AccountRowMatcher(images)
  }
  const removedIds = new Set(files.map(({ assetId }) => assetId))
  const others = collection.localArtifacts.filter(({ assetId }) => !removedIds.has(assetId))
  const neededRows = new Set(others.flatMap((other) => accountRows.findAll(other)))
  return (file) => {
    const row = accountRows.findConfirmedOrFirst(file)?.row
    return row && !neededRows.has(row) ? row.id : null
  }
}
