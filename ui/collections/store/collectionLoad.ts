import type { Actions } from 'easy-peasy'
import type { CollectionState, CollectionSummary, CreationAttempts } from '../../../shared/bridge/library'
import { mapConcurrently } from '../../../shared/mapConcurrently'
import { hostBridge } from '../../bridge'
import { createSignOutGuard } from '../../window/account/signOutGuard'
import type { UserCollections } from './userCollections'
import type { AccountCollection } from '../records/accountCollection'
import { userCollectionsApi } from '../userCollectionsApi'
import { collectionFromDesktopSummary, localArtifactToDisplayImage } from '../records/libraryRecords'
import { mergeCollectionDesktopState } from '../records/mergeCollectionDesktopState'
import { canDropDeletedCollection } from '../records/missingFromAccount'
import type { UserCollection } from '../userCollection'
import { isOnAccount, withLoadFailureIfEmpty } from '../records/notFullyLoaded'
import { collectionsAtOnce, readAccountPicturesOfCollection, toUserCollection } from './readAccount'
import { withCollectionChangesMadeWhileReading } from './changesMadeWhileReading'
import { combineRecords, isCollectionVisibleTo, accountMetadataIfLibraryDiffers } from './combineRecords'
import { readDesktopStates } from './desktopStates'

/**
 * Makes the window's record of a collection from the library alone. Its list of pictures counts as incomplete if the
 * collection is also on an account, because the library has files of only some pictures.
 */
const fromLibraryOnly = (summary: CollectionSummary): UserCollection => ({
  ...collectionFromDesktopSummary(summary),
  imagesLoadFailed: Boolean(summary.userId) && !summary.isLocalOnly,
})

interface LoadContext {
  actions: Actions<UserCollections>
  /** The collections that the window shows at the moment. */
  collections(): UserCollection[]
  userId: string | null
}

/**
 * A single load of all collections. It combines the account's collections with those of this computer's library. If the
 * user signs out meanwhile, the load throws and changes nothing more.
 */
export class CollectionLoad {
  private readonly unlessSignedOut = createSignOutGuard()
  private readonly before: UserCollection[]
  /**
   * When Orvella began to read each collection's pictures from the account, in milliseconds since 1970. Only files that
   * were synced before this can count as removed on another device. Null if the answer may be incomplete.
   */
  private readonly rowsReadAt = new Map<string, number | null>()

  constructor(private readonly context: LoadContext) {
    this.before = context.collections()
  }

  /**
   * Loads and shows all collections. Also makes the account and the library agree: moves a guest's collections to the
   * account, and deletes files of pictures and collections that another device has deleted.
   */
  async loadAndSyncAll(): Promise<void> {
    const { userId } = this.context
    const found = await this.readLibrary()
    if (!userId) return this.showWithFiles(found.map(collectionFromDesktopSummary))

    const summaries = await this.promoteGuestCollections(found, userId)
    const account = await this.readAccountCollections(summaries, userId)
    await this.updateLibraryMetadata(account, summaries, userId)
    const desktop = summaries.map((summary) =>
      collectionFromDesktopSummary(isUnclaimed(summary) ? { ...summary, userId } : summary),
    )
    const combined = combineRecords(account, desktop, userId)
    await this.showWithFiles(await this.dropDeletedElsewhere(combined, summaries, userId))
    await this.syncFilesWithAccount()
  }

  /**
   * Adds the library's collections to those that are already shown, without asking the account. Used before the first
   * `loadAndSyncAll` and after a failed one.
   */
  async addLibraryCollectionsToList(): Promise<void> {
    const summaries = await this.unlessSignedOut(this.readLibrary().catch(() => []))
    const shown = new Set(this.context.collections().map(({ id }) => id))
    const others = summaries.filter(({ id }) => !shown.has(id)).map(fromLibraryOnly)
    await this.showWithFiles([...this.context.collections().map(withLoadFailureIfEmpty), ...others])
  }

  private async readLibrary(): Promise<CollectionSummary[]> {
    const summaries = await this.unlessSignedOut(hostBridge.collections.getSummaries())
    const { actions, userId } = this.context
    const visible = summaries.filter((summary) => isCollectionVisibleTo(userId, summary))
    const others = summaries.filter((summary) => !visible.includes(summary))
    actions.setOtherUsersCollectionIds(others.map(({ id }) => id))
    return visible
  }

  /**
   * Gives the account the collections that the user made before signing in. If an earlier attempt to restore a
   * collection on the account has failed, this repeats the attempt.
   */
  private async promoteGuestCollections(
    summaries: CollectionSummary[],
    userId: string,
  ): Promise<CollectionSummary[]> {
    if (summaries.length === 0) return []
    const promoted: CollectionSummary[] = []
    const attempts = await this.unlessSignedOut(
      hostBridge.collections.getCreationAttempts().catch((): CreationAttempts => ({})),
    )
    for (const summary of summaries) {
      const attempt = attempts[summary.id]
      const restoreMissing = attempt?.restoreMissing === true && attempt.userId === userId
      const collection: UserCollection = {
        ...collectionFromDesktopSummary(summary),
        ...(restoreMissing && { missingFromAccount: 'deleted' }),
      }
      const promotion = await this.unlessSignedOut(
        this.context.actions
          .promoteLocalOnlyCollection({ collection, userId, restoreMissing })
          .catch((error: unknown) => {
            console.error(`[UserCollections] Could not promote ${summary.name}; keeping it local:`, error)
            return null
          }),
      )
      promoted.push(promotion?.desktopSummary ?? summary)
    }
    return promoted
  }

  private async readAccountCollections(
    summaries: CollectionSummary[],
    userId: string,
  ): Promise<UserCollection[]> {
    const files = new Map(summaries.map(({ id, localArtifacts }) => [id, localArtifacts]))
    const list = await this.listAccountCollections(summaries)
    return mapConcurrently(collectionsAtOnce, list, async (collection) => {
      const { id } = collection
      // A failure isn't logged here, because the API client has already logged it.
      const rows = await this.unlessSignedOut(
        readAccountPicturesOfCollection(id, files.get(id)?.map(localArtifactToDisplayImage) ?? []).catch(
          () => null,
        ),
      )
      this.rowsReadAt.set(collection.id, rows?.readAt ?? null)
      const known = this.before.find(({ id }) => id === collection.id)
      return toUserCollection(collection, userId, rows, known && known.remoteImages)
    })
  }

  /**
   * Lists the account's collections. If a collection seems to be deleted, asks a second time to be sure, because the
   * collection's files on this computer may then be deleted, too.
   */
  private async listAccountCollections(summaries: CollectionSummary[]): Promise<AccountCollection[]> {
    const list = await this.unlessSignedOut(userCollectionsApi.getUserCollections())
    const has = (id: string) => list.some((collection) => collection.id === id)
    if (summaries.every(({ id, userId, isLocalOnly }) => has(id) || isLocalOnly || !userId)) return list
    const again = await this.unlessSignedOut(userCollectionsApi.getUserCollections())
    return [...list, ...again.filter(({ id }) => !has(id))]
  }

  /** Copies names and owners from the account to the library. If this fails, the next load tries it again. */
  private async updateLibraryMetadata(
    account: UserCollection[],
    summaries: CollectionSummary[],
    userId: string,
  ) {
    const listed = new Set(summaries.map(({ id }) => id))
    const others = account.filter(({ id }) => !listed.has(id)).map(({ id }) => id)
    // `summaries` has only collections with a folder in the library. The library may also store names of the account's
    // other collections, so these names are read here.
    const states = await this.unlessSignedOut(readDesktopStates(others).catch(() => ({})))
    // The user may have renamed a collection while the account was being read. The new name is newer than the
    // account's.
    const latest = withCollectionChangesMadeWhileReading(this.before, this.context.collections(), account)
    const byId = new Map(latest.map((collection) => [collection.id, collection]))
    const updates = [...summaries, ...Object.values(states).map(withId)].flatMap((kept) => {
      const collection = byId.get(kept.id)
      const claim = isUnclaimed(kept) ? { userId } : null
      const metadata = collection ? accountMetadataIfLibraryDiffers(collection, kept) : claim
      return metadata ? hostBridge.collections.updateMetadata({ collectionId: kept.id, metadata }) : []
    })
    await this.unlessSignedOut(Promise.allSettled(updates))
  }

  /**
   * Deletes the files of collections that another device has deleted, unless a collection contains photos of the user.
   * Returns the remaining collections.
   */
  private async dropDeletedElsewhere(
    collections: UserCollection[],
    summaries: CollectionSummary[],
    userId: string,
  ) {
    const files = new Map(summaries.map(({ id, localArtifacts }) => [id, localArtifacts]))
    const kept: UserCollection[] = []
    for (const collection of collections) {
      const localArtifacts = files.get(collection.id)?.map(localArtifactToDisplayImage)
      const mayGo = canDropDeletedCollection({ ...collection, localArtifacts }, userId)
      if (!mayGo || !(await this.deleteUnlessItHasOwnPhotos(collection))) kept.push(collection)
    }
    return kept
  }

  private async deleteUnlessItHasOwnPhotos({ id, name }: UserCollection): Promise<boolean> {
    try {
      // The host checks the files again, because a photo may have been added since the library was read.
      return await this.unlessSignedOut(
        hostBridge.collections.deleteDesktopState(id, { unlessItHasOwnPhotos: true }),
      )
    } catch (error) {
      console.error(`[UserCollections] Could not remove ${name}, deleted from the account elsewhere:`, error)
      return false
    }
  }

  /**
   * Shows the collections together with their files. The list is set only once, so that no picture disappears and comes
   * back.
   */
  private async showWithFiles(collections: UserCollection[]): Promise<void> {
    const states = await this.unlessSignedOut(
      readDesktopStates(collections.map(({ id }) => id)).catch((error: unknown) => {
        console.error('Error loading desktop collection state:', error)
        return null
      }),
    )
    const present = this.context.collections()
    const latest = withCollectionChangesMadeWhileReading(this.before, present, collections)
    const files = new Map(present.map(({ id, localArtifacts }) => [id, localArtifacts]))
    this.context.actions.setCollections(
      latest.map((collection) => {
        if (!states) return { ...collection, localArtifacts: files.get(collection.id) ?? [] }
        const state = states[collection.id]
        return state ? mergeCollectionDesktopState(collection, state) : collection
      }),
    )
  }

  private async syncFilesWithAccount(): Promise<void> {
    const { actions, collections } = this.context
    for (const { id } of collections()) {
      const find = () => collections().find((collection) => collection.id === id)
      const collection = find()
      if (!collection?.localArtifacts.length || !isOnAccount(collection) || collection.imagesLoadFailed)
        continue
      const rowsReadAt = this.rowsReadAt.get(id) ?? null
      await this.unlessSignedOut(
        actions.reconcileSyncedLocalArtifacts({ collection, rowsReadAt }).catch(() => null),
      )
      const latest = find()
      if (!latest) continue
      // Sends only pictures that were never on the account. If a picture is missing there now, another device has
      // removed it.
      const images = latest.localArtifacts.filter(({ serverSync }) => serverSync?.state !== 'synced')
      await this.unlessSignedOut(actions.syncReproducibleReferences({ collection: latest, images }))
    }
  }
}

/** Whether this is a guest's collection that isn't on the account yet. */
const isUnclaimed = ({ isLocalOnly, isSystemCollection, userId }: CollectionSummary | CollectionState) =>
  isLocalOnly && !isSystemCollection && !userId

const withId = (state: CollectionState) => ({ ...state, id: state.collectionId })
