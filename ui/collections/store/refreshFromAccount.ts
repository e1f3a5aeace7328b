import { thunk, type Actions } from 'easy-peasy'
import type { Artwork } from '../../../shared/artwork'
import { mapConcurrently } from '../../../shared/mapConcurrently'
import { createSignOutGuard } from '../../window/account/signOutGuard'
import { isNotFound } from '../../window/requestFailure'
import type { UserCollections } from './userCollections'
import { filesInDisplayOrder } from '../mergeCollectionDesktopState'
import { accountRowsOf, type UserCollection } from '../userCollection'
import { userCollectionsApi } from '../userCollectionsApi'
import { collectionsAtOnce, isOnAccount, readAccountRows, toUserCollection } from './accountRecords'
import { addChangesMadeWhileReading } from './changesMadeWhileReading'
import { accountMetadataIfLibraryDiffers } from './combineRecords'

/**
 * Reads the collections' pictures from the account again, because another device may have changed them. Also looks for
 * new collections if `ids` is missing or contains an unknown id.
 */
export const refreshCollectionsFromAccount: UserCollections['refreshCollectionsFromAccount'] = thunk(
  async (actions, ids, { getState }) => {
    try {
      return await refresh(actions, () => getState().collections, ids ?? null)
    } catch (error) {
      // Only a sign-out causes an error here. Collections that can't be read simply stay unchanged.
      console.log('[UserCollections] Stopped reading collections again:', (error as Error).message)
      return 0
    }
  },
)

async function refresh(
  actions: Actions<UserCollections>,
  collections: () => UserCollection[],
  ids: string[] | null,
) {
  const still = createSignOutGuard()
  const onAccount = collections().filter(
    (collection) => isOnAccount(collection) && collection.userId && (!ids || ids.includes(collection.id)),
  )
  let hasGone = false
  const failed = (error: unknown) => {
    hasGone ||= isNotFound(error)
    return null
  }
  const read = await mapConcurrently(collectionsAtOnce, onAccount, async (then) => ({
    then,
    rows: await still(readAccountRows(then.id, then.localArtifacts).catch(failed)),
  }))

  const reconcile = async (collection: UserCollection, rowsReadAt: number | null) => {
    if (collection.localArtifacts.length === 0) return true
    try {
      await actions.reconcileSyncedLocalArtifacts({ collection, rowsReadAt })
      return true
    } catch (error) {
      console.error(`[UserCollections] Could not reconcile ${collection.name}:`, error)
      return false
    }
  }

  for (const { then, rows } of read) {
    const find = () => collections().find(({ id }) => id === then.id)
    const now = find()
    if (!rows || !now) continue
    const isReconciled = await still(reconcile(withRows(now, then, rows.images), rows.readAt))
    const latest = find()
    const updated = isReconciled && latest && withRows(latest, then, rows.images)
    if (updated && updated !== latest) actions.updateCollection(updated)
  }
  // Loads all collections if another device has created, renamed or deleted a collection, because only a full load also
  // updates the library.
  const isShown = (id: string) => collections().some((collection) => collection.id === id)
  if (hasGone || (!ids?.every(isShown) && (await still(hasAccountListChanged(collections()))))) {
    await actions.loadUserCollections({ force: true })
  }
  return read.filter(({ rows }) => rows).length
}

async function hasAccountListChanged(shown: readonly UserCollection[]): Promise<boolean> {
  const list = await userCollectionsApi.getUserCollections().catch(() => [])
  return list.some((row) => {
    const own = shown.find(({ id }) => id === row.id)
    return (
      !own || accountMetadataIfLibraryDiffers(toUserCollection(row, own.userId ?? '', null), own) !== null
    )
  })
}

/**
 * Updates a collection's rows. Returns the same object if nothing has changed, which is the usual case, so that nothing
 * is rendered again.
 */
function withRows(now: UserCollection, then: UserCollection, read: Artwork[]): UserCollection {
  const present = accountRowsOf(now)
  const rows = addChangesMadeWhileReading(accountRowsOf(then), present, read)
  if (!now.imagesLoadFailed && isSameList(rows, present)) return now
  const localArtifacts = filesInDisplayOrder(now.localArtifacts, rows)
  return { ...now, images: rows, remoteImages: rows, localArtifacts, imagesLoadFailed: false }
}

const isSameList = (left: Artwork[], right: Artwork[]) =>
  left.length === right.length &&
  left.every(({ id, urls }, place) => id === right[place]?.id && urls?.thumb === right[place]?.urls?.thumb)
