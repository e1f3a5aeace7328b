import type { Artwork, ProcessingMode, ServerSync } from '../artwork'
import type { ArtworkRecord, StoredRemoteEntry } from '../artwork/artworkRecords'
import type { TvKey } from '../tvKeys'
import type { ArtworkRecipe, CollageRecipe, CropPct, Orientation } from './pictures'

/** A file of a collection in the library. Times are ISO 8601 strings in UTC, except `mtimeMs`. */
export interface LocalArtifact {
  assetId: string
  collectionId: string
  sourceKind: 'remote' | 'local'
  sourceItemId: string | null
  variantKey: string | null
  recipe: ArtworkRecipe | CollageRecipe | null
  trackAsDistinctVariant: boolean
  processingMode: ProcessingMode | null
  /**
   * The part of the file that shows the picture, without mat and background. Missing if the picture fills the file, and
   * in records of earlier versions.
   */
  pictureArea?: CropPct | null
  sourceImageId: string | null
  /** See `Artwork.photoHash`. */
  photoHash?: string | null
  localPath: string
  thumbnailPath: string
  fileHash: string
  fileSize: number
  mtimeMs: number
  createdAt: string
  ready: boolean
  order: number
  title: string
  source: string
  originalRemoteEntry: StoredRemoteEntry | null
  localUrl: string
  /** Missing or null until the account has confirmed the file. */
  serverSync?: ServerSync | null
}

export type CollectionType = 'remote' | 'local'
export type ConversionState = 'idle' | 'converting' | 'failed'

/** What this computer stores about a collection. */
export interface CollectionState {
  collectionId: string
  name: string | null
  emoji: string | null
  description: string
  color: string | null
  userId: string | null
  type: CollectionType
  conversionStatus: ConversionState
  shareDisabled: boolean
  isSystemCollection: boolean
  isProtected: boolean
  /**
   * True for a collection that is only on this computer and not on an account, for example because it was made without
   * signing in.
   */
  isLocalOnly: boolean
  localArtifacts: LocalArtifact[]
  /**
   * The asset ids of pictures that were removed from the collection. Another computer that shares the library may still
   * list them, because it didn't know of their removal yet.
   */
  removedAssetIds?: string[]
  /** The asset ids of files that can't be found at the moment. Only the host's answers have this field. */
  missingFiles?: string[]
  /**
   * True if the library's folder can't be found at the moment. The collection may then have photos from other computers
   * that aren't listed here. Only the host's answers have this field.
   */
  isLibraryAway?: boolean
  /**
   * The catalogue pictures of a conversion that is running or has failed. A conversion saves a file for each picture of
   * a collection.
   */
  pendingRemoteImages: ArtworkRecord[]
  pendingLocalInputs: ArtworkRecord[]
  lastError: string | null
  lastConvertedAt: string | null
  createdAt: string | null
  updatedAt: string | null
}

/** A collection's data and files on this computer. Pictures that are only on the account aren't included. */
export interface CollectionSummary {
  id: string
  name: string
  emoji: string
  description: string
  color: string
  localArtifacts: LocalArtifact[]
  type: CollectionType
  conversionStatus: ConversionState
  shareDisabled: boolean
  /** In milliseconds since 1970, like `updatedAt`. */
  createdAt: number
  updatedAt: number
  isSystemCollection: boolean
  isProtected: boolean
  isLocalOnly: boolean
  userId: string | null
}

export interface ConversionStatus {
  type: CollectionType
  conversionStatus: ConversionState
  lastError: string | null
  shareDisabled: boolean
  lastConvertedAt: string | null
  pendingLocalInputs: ArtworkRecord[]
}

export interface CollectionMetadata {
  name?: string | null
  emoji?: string | null
  description?: string | null
  color?: string | null
  userId?: string | null
}

export interface ConversionRequest {
  collectionId: string
  remoteImages?: Artwork[]
  localInputs?: Artwork[]
  orientationMode?: Orientation
  collectionMeta?:
    | (CollectionMetadata & { isSystemCollection?: boolean; isProtected?: boolean; isLocalOnly?: boolean })
    | null
}

export interface ConversionProgress {
  phase: 'convert' | 'import-local'
  currentItem: number
  totalItems: number
  collectionId: string
  itemId: string
  sourceKind: 'remote' | 'local'
}

export interface DeletionOptions {
  /** Keeps a collection that has photos of the user, or that gets pictures at the moment. */
  unlessItHasOwnPhotos?: boolean
}

export interface DownloadRequest {
  imagePath: string
  sourceImage?: Artwork | null
}

export interface SavedDownload {
  collectionId: string
  savedPath: string
  artifact: LocalArtifact
  summary: CollectionSummary
}

export interface PromotionRequest {
  sourceCollectionId: string
  targetCollectionId: string
  userId: string | null
  restoreMissing?: boolean
}

export interface ReconcileRequest {
  collectionId: string
  /**
   * Files that the account has confirmed. An entry without an asset id belongs to the file with the same hash, or with
   * the same catalogue picture and variant key.
   */
  syncedArtifacts?: ({ assetId?: string | null } & Omit<ServerSync, 'state'>)[]
  removedAssetIds?: string[]
  orderedAssetIds?: string[]
}

/** Which old pieces a sync deletes from the TV: none, those of this collection, or all photos of the user. */
export type ClearScope = 'none' | 'collection' | 'all'

export interface SyncStatusItem {
  syncItemId: string
  itemId: string
  assetId: string | null
  sourceKind: 'remote' | 'local'
  sourceItemId: string | null
  status: 'uploaded' | 'skipped_duplicate' | 'failed'
  contentId: string | null
  categoryId: string | null
  imageHash: string | null
  uploadedAt: string | null
  /** The date that the TV lists for the piece, if any. A later piece with the same id has another date. */
  version?: string
  error: string | null
  /**
   * True if a sync has sent the picture to the TV. False if the user had already sent it without a sync, or if it
   * couldn't be sent.
   */
  ownedUpload: boolean
}

/** The pieces that the user has agreed to delete, and that a sync hasn't deleted yet. */
export interface PiecesToClear {
  /** When the user agreed, as an ISO 8601 date. */
  confirmedAt: string
  /** The pieces' dates by their content ids. Null on TVs that list no dates. */
  pieces: Record<string, string | null>
  /**
   * The ids of pieces without a date whose deletion the TV hasn't confirmed. If the TV has deleted them, photos from a
   * phone may have these ids now.
   */
  uncertain?: readonly string[]
}

export type SyncState = 'idle' | 'syncing' | 'completed' | 'failed' | 'interrupted'

/** The state of the last sync of one collection to one TV. */
export interface TvSyncStatus {
  state: SyncState
  items: Record<string, SyncStatusItem>
  tvName?: string
  clearScope?: ClearScope
  orientationMode?: Orientation
  startedAt?: string
  finishedAt?: string | null
  lastError?: string | null
  totalItems?: number
  uploadTotalItems?: number
  uploadedCount?: number
  skippedDuplicateCount?: number
  failedCount?: number
  deletedCount?: number
  toClear?: PiecesToClear | null
  /** True if the user has closed the card of this sync in the sidebar. */
  isDismissed?: boolean
  updatedAt: string | null
}

export type ListedTvSync = TvSyncStatus & { collectionId: string; tvKey: TvKey }
export type ActiveTvSync = ListedTvSync & { isRunning: boolean }

export interface CollectionSyncRequest {
  collectionId?: string
  /** The TV that gets the collection. It needn't be the connected TV. */
  tvKey: TvKey
  resume?: boolean
  /** The older form of `clearScope`, which stored automations still have. True means "all". */
  clearExisting?: boolean
  clearScope?: ClearScope | null
  remoteImages?: Artwork[]
  orientationMode?: Orientation
}

export interface SimulatedSyncRequest {
  collectionId?: string
  remoteImages?: Artwork[]
  orientationMode?: Orientation
  deleteCount?: number
  deleteDelayMs?: number
  minUploadDelayMs?: number
  maxUploadDelayMs?: number
}

export interface SyncTarget {
  collectionId: string
  tvKey: TvKey
}

/**
 * The result of a sync that was stopped before anything was stored or deleted, or whose collection was deleted in the
 * meantime.
 */
export interface CancelledSync extends SyncTarget {
  state: 'cancelled'
  tvName: string
}

export interface CollectionSyncProgress extends SyncTarget {
  tvName: string
  totalItems: number
  uploadTotalItems: number
  phase: 'prepare' | 'delete' | 'upload' | 'complete'
  currentItem?: number
  itemId?: string
  uploadedCount?: number
  skippedDuplicateCount?: number
  failedCount?: number
  deletedCount?: number
  totalDeleteCount?: number
  state?: 'completed' | 'failed' | 'cancelled' | 'interrupted' | 'aborted'
  lastError?: string | null
}

export type LibraryAccess =
  | { ok: true }
  | { ok: false; reason: 'missing-bookmark'; path: string }
  | { ok: false; reason: 'prompt-canceled'; path: string; error: string }

export interface LibraryAccessMissing {
  path?: string
  reason?: 'missing-bookmark' | 'prompt-canceled'
  message: string
}

export interface FolderInspection {
  exists: boolean
  hasLibrary: boolean
  collectionCount: number
  error?: string
}

export interface FolderImage {
  id: string
  name: string
  path: string
  createdAt: string
  modifiedAt: string
  size: number
}

/**
 * Reasons why the host can't move or change the library. The window shows these texts, because they tell the user
 * what to do.
 */
export const PHOTOS_BEING_SAVED_MESSAGE = 'Wait until your photos have been saved, then try again.'
export const LIBRARY_AWAY_MESSAGE =
  "Orvella can't find your library folder. Connect its drive or choose the folder again."
export const MANIFEST_LOCKED_MESSAGE =
  "Orvella can't read this collection right now. If your library is in a cloud folder, check your internet connection."
export const FOLDER_UNUSABLE_MESSAGE = "Orvella can't save pictures in this folder. Choose another one."

/**
 * Attempts to create collections on an account, by collection id. They are stored because the account server's answer
 * may be lost, for example in a power failure. `listed` has the ids of the collections that were on the account before
 * the first attempt. `restoreMissing` is true for a collection that was on the account earlier and is missing there
 * now.
 */
export type CreationAttempts = Record<string, { userId: string; listed: string[]; restoreMissing?: boolean }>
