import { action, type Action, type Thunk } from 'easy-peasy'
import type { Artwork } from '../../../shared/artwork'
import type {
  ActiveTvSync,
  CancelledSync,
  CollectionSyncRequest,
  CollectionState,
  SyncTarget,
  TvSyncStatus,
} from '../../../shared/bridge/library'
import type { Orientation } from '../../../shared/bridge/pictures'
import type { BulkAnswer, CollectionAnswer, ShareAnswer } from '../userCollectionsApi'
import { addImageThunk, addImagesBulkThunk } from './addImagesToCollection'
import { reconcileSyncedLocalArtifacts } from './reconcileWithAccount'
import { deleteCollection, removeImages, removeImageThunk } from './deleteAndRemove'
import { refreshCollectionDesktopState } from './desktopStates'
import { createCollectionLoads } from './loadUserCollections'
import { promoteLocalOnlyCollection, restoreMissingCollection, type Promotion } from './moveToAccount'
import { syncReproducibleReferences } from './reproducibleReferences'
import { refreshCollectionsFromAccount } from './refreshFromAccount'
import { saveCollection, type CollectionData } from './saveCollection'
import { publishCollection, shareCollection, unpublishCollection } from './shareAndPublish'
import {
  applyCollectionToTv,
  cancelCollectionTvSync,
  getActiveTvSyncs,
  getCollectionTvSyncStatus,
} from './syncsToTvs'
import { resumeCollectionConversion } from './resumeConversion'
import { mergeCollectionDesktopState } from '../records/mergeCollectionDesktopState'
import type { Publication, UserCollection } from '../userCollection'
import type { StoreModel } from '../../storeModel'

/** A photo to import, which the user has chosen in a file dialog or dropped on the window. */
export interface ImportedFile {
  name: string
  path: string
  thumbnail?: string | null
  /** True if the file is a temporary copy that Orvella has made of a dropped photo. */
  isCopy?: boolean
}

export interface ImportRequest {
  collectionId: string | null
  files: ImportedFile[] | null
  /** When the import was requested, in milliseconds since 1970. Tells two requests for the same files apart. */
  at: number
}

interface UserCollectionsState {
  collections: UserCollection[]
  /** The collections in this computer's library that aren't shown, because they belong to its other users. */
  otherUsersCollectionIds: readonly string[]
  isLoading: boolean
  /** Whether the last load of the current user's collections has succeeded. */
  hasLoaded: boolean
  /** When the last load failed, in milliseconds since 1970. Null if it has succeeded, or if nothing was loaded yet. */
  lastLoadFailureAt: number | null
  /**
   * The collection that is open on the screen. Null if it is published, because published collections can't get
   * photos. The import screen preselects this collection, unless the import was requested for another one.
   */
  activeCollectionId: string | null
  importRequest: ImportRequest | null
}

type Change<Payload = void> = Action<UserCollections, Payload>

/** Uses the account or the host, for example to save a picture. A `Change` only changes what the window shows. */
export type Operation<Payload, Result> = Thunk<
  UserCollections,
  Payload,
  undefined,
  StoreModel,
  Promise<Result>
>

export interface UserCollections extends UserCollectionsState {
  setActiveCollectionId: Change<string | null>
  requestPhotoImport: Change<{ collectionId?: string | null; files?: ImportedFile[] | null } | void>
  setCollections: Change<UserCollection[]>
  setOtherUsersCollectionIds: Change<string[]>
  setLoading: Change<boolean>
  setHasLoaded: Change<boolean>
  setLastLoadFailureAt: Change<number | null>
  /** Forgets the loaded collections. Keeps the open collection's id and the request for an import. */
  resetState: Change
  addCollection: Change<UserCollection>
  updateCollection: Change<UserCollection>
  removeCollection: Change<string>
  addImageToCollection: Change<{ collectionId: string; imageData: Artwork }>
  /** Expects the images in the order in which the account has stored them. The last image is shown first. */
  addImagesToCollection: Change<{ collectionId: string; images: Artwork[] }>
  removeImageFromCollection: Change<{ collectionId: string; rowId: Artwork['id'] }>
  setPublished: Change<{ id: string; isPublic: boolean } & Partial<Publication>>
  mergeDesktopState: Change<{ collectionId: string; desktopState: CollectionState }>

  /**
   * Shows the collections of this computer's library to the user with this id. Call this at the start, so that the user
   * sees them before the account server answers.
   */
  showLibrary: Operation<string, void>
  /**
   * If the account can't be read, this doesn't throw: it shows the library's collections and sets `lastLoadFailureAt`.
   * For some seconds after that, only calls with `force` ask the account again.
   */
  loadUserCollections: Operation<{ force?: boolean } | void, UserCollection[]>
  saveCollection: Operation<CollectionData, UserCollection>
  /** Returns true instead of an artwork if the picture was only added to the library. */
  addImageThunk: Operation<{ collectionId: string; imageData: Artwork }, Artwork | true>
  addImagesBulkThunk: Operation<{ collectionId: string; imagesArray: Artwork[] }, BulkAnswer>
  reconcileSyncedLocalArtifacts: Operation<
    {
      collection: UserCollection
      /**
       * When reading the account's pictures began, in milliseconds since 1970. Null if the answer may be incomplete.
       */
      rowsReadAt: number | null
    },
    { synced: number; removed: number }
  >
  /** Returns 0 if there was nothing to send, or if sending has failed. */
  syncReproducibleReferences: Operation<{ collection: UserCollection; images: Artwork[] }, number>

  promoteLocalOnlyCollection: Operation<
    { collection: UserCollection; userId: string | null | undefined; restoreMissing?: boolean },
    Promotion | null
  >
  restoreMissingCollection: Operation<string, UserCollection | null>
  refreshCollectionDesktopState: Operation<string, CollectionState | null>
  /** Deletes the collection on the account, and its files on this computer. */
  deleteCollection: Operation<string, void>
  /**
   * Refreshes the collections with these ids, or all if no ids are given. Skips collections that aren't on the account.
   * Returns whether all of them could be read.
   */
  refreshCollectionsFromAccount: Operation<string[] | void, boolean>
  removeImageThunk: Operation<{ collectionId: string; image: Artwork }, boolean>
  /** Removes many pictures, much faster than one by one. Returns those that couldn't be removed, with their errors. */
  removeImages: Operation<{ collectionId: string; images: Artwork[] }, Map<Artwork, unknown>>
  resumeCollectionConversion: Operation<
    { collectionId: string; localInputs?: Artwork[]; orientationMode?: Orientation },
    CollectionState
  >
  applyCollectionToTv: Operation<CollectionSyncRequest & SyncTarget, TvSyncStatus | CancelledSync>
  /**
   * The running sync, and all that were interrupted or have failed, also those of other users of this computer. Empty
   * if they can't be read.
   */
  getActiveTvSyncs: Operation<void, ActiveTvSync[]>
  cancelCollectionTvSync: Operation<SyncTarget, { ok: true; running: boolean }>
  getCollectionTvSyncStatus: Operation<SyncTarget, TvSyncStatus | null>
  shareCollection: Operation<string, ShareAnswer>
  publishCollection: Operation<string, CollectionAnswer>
  unpublishCollection: Operation<string, CollectionAnswer>
}

/**
 * Makes an action that works on plain records instead of Immer's drafts. Collections can have tens of thousands of
 * pictures, and reading them through a draft is much slower.
 */
const change = <Payload>(
  next: (state: UserCollectionsState, payload: Payload) => Partial<UserCollectionsState>,
): Change<Payload> =>
  action<UserCollections, Payload>((state, payload) => ({ ...state, ...next(state, payload) }), {
    immer: false,
  })

const withChangedCollection = (
  { collections }: UserCollectionsState,
  id: string,
  next: (collection: UserCollection) => UserCollection,
) => {
  const index = collections.findIndex((collection) => collection.id === id)
  return index < 0 ? {} : { collections: collections.with(index, next(collections[index]!)) }
}

function withNewImages(collection: UserCollection, added: Artwork[]): UserCollection {
  const { remoteImages } = collection
  const known = new Set(remoteImages.map(({ id }) => id))
  const fresh = added.filter(({ id }) => !known.has(id)).reverse()
  if (fresh.length === 0) return collection
  return {
    ...collection,
    remoteImages: [...fresh, ...remoteImages],
    updatedAt: Date.now(),
  }
}

export const createUserCollectionsState = (): UserCollections => ({
  collections: [],
  otherUsersCollectionIds: [],
  isLoading: false,
  hasLoaded: false,
  lastLoadFailureAt: null,
  activeCollectionId: null,
  importRequest: null,

  setActiveCollectionId: change((_, id) => ({ activeCollectionId: id || null })),
  requestPhotoImport: change((_, request) => ({
    importRequest: {
      collectionId: request?.collectionId || null,
      files: Array.isArray(request?.files) ? request.files : null,
      at: Date.now(),
    },
  })),
  setCollections: change((_, collections) => ({ collections })),
  setOtherUsersCollectionIds: change((_, otherUsersCollectionIds) => ({ otherUsersCollectionIds })),
  setLoading: change((_, isLoading) => ({ isLoading })),
  setHasLoaded: change((_, hasLoaded) => ({ hasLoaded })),
  setLastLoadFailureAt: change((_, lastLoadFailureAt) => ({ lastLoadFailureAt })),
  resetState: change(() => ({
    collections: [],
    isLoading: false,
    hasLoaded: false,
    lastLoadFailureAt: null,
  })),

  // The collection may be in the list already, if a load has read it from the account in the meantime.
  addCollection: change(({ collections }, collection) =>
    collections.some(({ id }) => id === collection.id) ? {} : { collections: [...collections, collection] },
  ),
  updateCollection: change((state, collection) =>
    withChangedCollection(state, collection.id, () => collection),
  ),
  removeCollection: change(({ collections }, id) => ({
    collections: collections.filter((collection) => collection.id !== id),
  })),
  addImageToCollection: change((state, { collectionId, imageData }) =>
    withChangedCollection(state, collectionId, (collection) => withNewImages(collection, [imageData])),
  ),
  addImagesToCollection: change((state, { collectionId, images }) =>
    withChangedCollection(state, collectionId, (collection) => withNewImages(collection, images)),
  ),
  removeImageFromCollection: change((state, { collectionId, rowId }) =>
    withChangedCollection(state, collectionId, (collection) => ({
      ...collection,
      remoteImages: collection.remoteImages.filter(({ id }) => id !== rowId),
      deletedRowIds: [...(collection.deletedRowIds ?? []), rowId],
      updatedAt: Date.now(),
    })),
  ),
  setPublished: change((state, { id, isPublic, publishedAt, moderationStatus, communityUrl }) =>
    withChangedCollection(state, id, (collection) => ({
      ...collection,
      isPublic: Boolean(isPublic),
      ...(publishedAt !== undefined && { publishedAt }),
      ...(moderationStatus !== undefined && { moderationStatus }),
      ...(communityUrl !== undefined && { communityUrl }),
    })),
  ),
  mergeDesktopState: change((state, { collectionId, desktopState }) =>
    withChangedCollection(state, collectionId, (collection) =>
      mergeCollectionDesktopState(collection, desktopState),
    ),
  ),

  refreshCollectionDesktopState,
  ...createCollectionLoads(),
  saveCollection,
  addImageThunk,
  addImagesBulkThunk,
  reconcileSyncedLocalArtifacts,
  syncReproducibleReferences,
  promoteLocalOnlyCollection,
  restoreMissingCollection,
  deleteCollection,
  refreshCollectionsFromAccount,
  removeImageThunk,
  removeImages,
  resumeCollectionConversion,
  applyCollectionToTv,
  getActiveTvSyncs,
  cancelCollectionTvSync,
  getCollectionTvSyncStatus,
  shareCollection,
  publishCollection,
  unpublishCollection,
})
