import { thunk, type Actions } from 'easy-peasy'
import type { Artwork } from '../../../shared/artwork'
import type { CollectionState, CollectionSummary } from '../../../shared/bridge/library'
import { mapConcurrently } from '../../../shared/mapConcurrently'
import { hostBridge } from '../../bridge'
import { sessionStore } from '../../window/account/sessionStore'
import { createSignOutGuard } from '../../window/account/signOutGuard'
import { isNotFound } from '../../window/requestFailure'
import type { UserCollections } from './userCollections'
import { normalizePublication, type AccountCollection } from '../records/accountCollection'
import { filesInDisplayOrder } from '../records/filesInDisplayOrder'
import { mergeCollectionDesktopState } from '../records/mergeCollectionDesktopState'
import type { UserCollection } from '../userCollection'
import { rowsPerPage, userCollectionsApi } from '../userCollectionsApi'
import { isNotFullyLoaded, isOnAccount, withLoadFailureIfEmpty } from '../records/notFullyLoaded'
import { collectionsAtOnce, readAccountPicturesOfCollection, toUserCollection } from './readAccount'
import { withChangesMadeWhileReading } from './changesMadeWhileReading'
import { accountMetadataIfLibraryDiffers, isCollectionVisibleTo } from './combineRecords'
import { readDesktopStates } from './desktopStates'

/**
 * Reads the collections' pictures from the account again, because another device may have changed them. Also looks for
 * new, renamed, published and deleted collections if `ids` is missing or contains an unknown id. This includes
 * collections that another computer has added to a shared library.
 */
export const refreshCollectionsFromAccount: UserCollections['refreshCollectionsFromAccount'] = thunk(
  async (actions, ids, { getState }) => {
    const collections = () => getState().collections
    const { sessionSignal } = sessionStore
    try {
      const isShown = (id: string) => collections().some((collection) => collection.id === id)
      if (ids?.every(isShown)) return await refreshPictures(actions, getState, ids, ids)
      const before = collections()
      const list = await createSignOutGuard()(userCollectionsApi.getUserCollections())
      const summaries = await hostBridge.collections.getSummaries().catch(() => [])
      // Loads everything if the list of collections has changed, because only that also updates the library.
      if (hasAccountListChanged(list, before) || hasLibraryNewCollections(summaries, isShown)) {
        await actions.loadUserCollections({ force: true })
        return getState().hasLoaded && !collections().some(isNotFullyLoaded)
      }
      updatePublications(actions, list, before, collections())
      const changed = findIdsWithOtherFiles(collections(), summaries)
      return await refreshPictures(actions, getState, ids ?? null, [...(ids ?? []), ...changed])
    } catch (error) {
      console.log('[UserCollections] Stopped reading collections again:', (error as Error).message)
      if (!sessionSignal.aborted) for (const one of collections()) showAsNotLoadedIfEmpty(actions, one)
      return false
    }
  },
)

function hasLibraryNewCollections(
  summaries: readonly CollectionSummary[],
  isShown: (id: string) => boolean,
): boolean {
  const userId = sessionStore.getUser()?.id
  return summaries.some((summary) => isCollectionVisibleTo(userId, summary) && !isShown(summary.id))
}

/** Finds the collections to which another computer that shares the library has added files, or removed them. */
function findIdsWithOtherFiles(
  shown: readonly UserCollection[],
  summaries: readonly CollectionSummary[],
): string[] {
  const files = new Map(summaries.map(({ id, localArtifacts }) => [id, localArtifacts]))
  const hasOtherFiles = ({ id, localArtifacts }: UserCollection) => {
    const now = new Set(files.get(id)?.map(({ assetId }) => assetId))
    return now.size !== localArtifacts.length || localArtifacts.some(({ assetId }) => !now.has(assetId!))
  }
  return shown.filter(hasOtherFiles).map(({ id }) => id)
}

function showAsNotLoadedIfEmpty(actions: Actions<UserCollections>, collection: UserCollection): void {
  const latest = withLoadFailureIfEmpty(collection)
  if (latest !== collection) actions.updateCollection(latest)
}

/**
 * Reads the account's pictures of the collections with these ids, or of all if `ids` is null. Also reads the library's
 * files of the collections in `idsInLibrary`. Returns whether all of the account's pictures could be read.
 */
async function refreshPictures(
  actions: Actions<UserCollections>,
  getState: () => Pick<UserCollections, 'collections' | 'activeCollectionId'>,
  ids: string[] | null,
  idsInLibrary: string[],
): Promise<boolean> {
  const unlessSignedOut = createSignOutGuard()
  const collections = () => getState().collections
  const onAccount = collections().filter((one) => isSynced(one) && (!ids || ids.includes(one.id)))
  let hasGone = false
  const failed = (error: unknown) => {
    hasGone ||= isNotFound(error)
    return null
  }
  const read = await mapConcurrently(collectionsAtOnce, onAccount, async (then) => ({
    then,
    rows: await unlessSignedOut(readRowsIfChanged(then).catch(failed)),
  }))

  for (const { then, rows } of read) {
    const find = () => collections().find(({ id }) => id === then.id)
    const now = find()
    if (!now) continue
    if (!rows) {
      showAsNotLoadedIfEmpty(actions, now)
      continue
    }
    const isReconciled = await unlessSignedOut(
      tellLibraryOrLogError(actions, withRows(now, then, rows.images), rows.readAt),
    )
    const latest = find()
    const updated = isReconciled && latest && withRows(latest, then, rows.images)
    if (updated && updated !== latest) actions.updateCollection(updated)
  }
  // Missing files may be back, for example because their drive is connected again. Files of the open collection may be
  // missing now. Reading all collections would block the window for a moment if they have thousands of photos.
  const { activeCollectionId } = getState()
  const toReadAgain = collections().filter(
    ({ id, missingFiles, isLibraryAway }) =>
      id === activeCollectionId || idsInLibrary.includes(id) || missingFiles?.length || isLibraryAway,
  )
  const states = await unlessSignedOut(
    readDesktopStates(toReadAgain.map(({ id }) => id)).catch(
      (error: unknown): Record<string, CollectionState> => {
        console.error('Error refreshing desktop collection states:', error)
        return {}
      },
    ),
  )
  for (const now of collections()) {
    const state = states[now.id]
    if (!state) continue
    // The library may have an outdated name, because its drive was disconnected when the user renamed the collection.
    const { name, emoji, description, color } = now
    const updated = { ...mergeCollectionDesktopState(now, state), name, emoji, description, color }
    // Usually, nothing has changed. The same object then stays, so that nothing is rendered again.
    if (JSON.stringify(updated) !== JSON.stringify(now)) actions.updateCollection(updated)
  }
  if (hasGone) await actions.loadUserCollections({ force: true })
  return hasGone || read.every(({ rows }) => rows)
}

/**
 * Tells the library which pictures have changed on the account. Returns false if that fails. The caller must then keep
 * the window's old list of pictures, so that the window and the library agree.
 */
async function tellLibraryOrLogError(
  actions: Actions<UserCollections>,
  collection: UserCollection,
  rowsReadAt: number | null,
): Promise<boolean> {
  if (collection.localArtifacts.length === 0) return true
  try {
    await actions.reconcileSyncedLocalArtifacts({ collection, rowsReadAt })
    return true
  } catch (error) {
    console.error(`[UserCollections] Could not reconcile ${collection.name}:`, error)
    return false
  }
}

/**
 * Returns the account's pictures of a collection. For a long collection, first asks whether they have changed, which
 * takes only one request, and returns the known pictures if they haven't.
 */
async function readRowsIfChanged(
  collection: UserCollection,
): ReturnType<typeof readAccountPicturesOfCollection> {
  const { id, localArtifacts, imagesLoadFailed } = collection
  const known = collection.remoteImages
  const isLong = known.length > rowsPerPage && !imagesLoadFailed
  const knownIds = known.map((row) => String(row.id))
  if (isLong && (await userCollectionsApi.hasOnlyRows(id, knownIds))) return { images: known, readAt: null }
  return readAccountPicturesOfCollection(id, localArtifacts)
}

const isSynced = (collection: UserCollection) => isOnAccount(collection) && Boolean(collection.userId)

/** Whether another device has created, renamed, restored or deleted a collection. */
function hasAccountListChanged(
  list: readonly AccountCollection[],
  shown: readonly UserCollection[],
): boolean {
  const isGone = (own: UserCollection) => isSynced(own) && !list.some(({ id }) => id === own.id)
  return (
    shown.some(isGone) ||
    list.some((row) => {
      const own = shown.find(({ id }) => id === row.id)
      if (!own || own.serverRowMissing) return true
      return accountMetadataIfLibraryDiffers(toUserCollection(row, own.userId ?? '', null), own) !== null
    })
  )
}

/** Updates which collections are published, because another device may have published or unpublished some. */
function updatePublications(
  actions: Actions<UserCollections>,
  list: readonly AccountCollection[],
  before: readonly UserCollection[],
  now: readonly UserCollection[],
): void {
  for (const row of list) {
    const own = now.find(({ id }) => id === row.id)
    // Skips a collection that has changed since the request, because the user may have just published it here.
    if (!own || !before.includes(own)) continue
    const publication = normalizePublication(row)
    const fields = Object.keys(publication) as (keyof typeof publication)[]
    if (fields.some((field) => publication[field] !== own[field]))
      actions.updateCollection({ ...own, ...publication })
  }
}

/**
 * Updates which pictures of a collection are on the account. Returns the same object if nothing has changed, which is
 * the usual case, so that nothing is rendered again.
 */
function withRows(now: UserCollection, then: UserCollection, read: Artwork[]): UserCollection {
  const present = now.remoteImages
  const rows = withChangesMadeWhileReading(then.remoteImages, present, read)
  if (!now.imagesLoadFailed && isSameList(rows, present)) return now
  const localArtifacts = filesInDisplayOrder(now.localArtifacts, rows)
  return { ...now, remoteImages: rows, localArtifacts, imagesLoadFailed: false }
}

const isSameList = (left: Artwork[], right: Artwork[]) =>
  left.length === right.length &&
  left.every(({ id, urls }, place) => id === right[place]?.id && urls?.thumb === right[place]?.urls?.thumb)
