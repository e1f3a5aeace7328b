import type { Artwork, ProcessingMode, RemoteEntry, ServerSync } from '../artwork'
import type { HostTvKey } from '../tvKeys'
import type { ArtworkRecipe, CollageRecipe, Orientation } from './pictures'

/** One ready file of a collection. Times are ISO 8601 texts in UTC. */
export interface LocalArtifact {
  assetId: string
  collectionId: string
  sourceKind: 'remote' | 'local'
  sourceItemId: string | null
  variantKey: string | null
  recipe: ArtworkRecipe | CollageRecipe | null
  trackAsDistinctVariant: boolean
  processingMode: ProcessingMode | null
  sourceImageId: string | null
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
  originalRemoteEntry: RemoteEntry | null
  localUrl: string
  /** Missing or null until the account has confirmed the file. */
  serverSync?: ServerSync | null
}

export type CollectionType = 'remote' | 'local'
export type ConversionState = 'idle' | 'converting' | 'failed'

/** What this computer holds of a collection. */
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
  /** A guest's collection without a row on the account. */
  isLocalOnly: boolean
  localArtifacts: LocalArtifact[]
  /** What a conversion that hasn't finished has still to make. */
  pendingRemoteImages: Artwork[]
  pendingLocalInputs: Artwork[]
  lastError: string | null
  lastConvertedAt: string | null
  createdAt: string | null
  updatedAt: string | null
}

export interface CollectionSummary {
  id: string
  name: string
  emoji: string
  description: string
  color: string
  /** Always empty: the account's rows are the window's business. */
  images: Artwork[]
  remoteImages: Artwork[]
  localArtifacts: LocalArtifact[]
  type: CollectionType
  conversionStatus: ConversionState
  shareDisabled: boolean
  /** Milliseconds. */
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
  pendingLocalInputs: Artwork[]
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
  /** Without an asset id the file is found by its content. */
  syncedArtifacts?: ({ assetId?: string | null } & Omit<ServerSync, 'state'>)[]
  removedAssetIds?: string[]
  orderedAssetIds?: string[]
}

/** What a sync removes from the TV first: nothing, this collection's earlier uploads, or all the user's photos. */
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
  /** The date that tells the piece from a later one of the same id, on TVs that list it. */
  version?: string
  error: string | null
  /** This collection put the picture on the TV, so a later sync of it may remove it. */
  ownedUpload: boolean
}

export type SyncState = 'idle' | 'syncing' | 'completed' | 'failed' | 'interrupted'

/** The last sync of one collection to one TV. */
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
  updatedAt: string | null
}

export type ListedTvSync = TvSyncStatus & { collectionId: string; tvKey: HostTvKey }
export type ActiveTvSync = ListedTvSync & { isRunning: boolean }

export interface CollectionSyncRequest {
  collectionId?: string
  /** Gets the collection, whichever TV is the connected one. */
  tvKey: HostTvKey
  resume?: boolean
  /** Older form of the scope "all". */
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
  tvKey: HostTvKey
}

/** The user stopped the sync before anything was stored or removed. */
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

/** Why the host leaves the library where it is, or as it is. The window passes it on: users can do something. */
export const photosAreBeingSaved = 'Wait until your photos have been saved, then try again.'
export const libraryIsAway =
  "Orvella can't find your library folder. Connect its drive or choose the folder again."
