import {
  type CollectionMetadata,
  type CollectionState,
  type CollectionSummary,
  type LocalArtifact,
  LIBRARY_AWAY_MESSAGE,
} from '../../../shared/bridge/library'
import { codedError } from '../../../shared/errorCodes'
import { idIfSafeFolderName } from '../../storage/idIfSafeFolderName'
import { fileNameOf, isInCollectionFolder, withPathsInCollectionFolder } from './artifactPaths'
import {
  buildCollectionSummary,
  compareBySystemThenName,
  patchToCompleteDownloadsCollection,
  createDefaultCollectionState,
  mergePreferringManifest,
  normalizeCollectionState,
  needsCollectionFolder,
  joinLatestRemovedIds,
  withoutRemoved,
} from './collectionRecords'
import { addPicturesOfConflictedCopies } from './conflictedCopies'
import { repairAndListCollections } from './repairAndListCollections'
import type { LibraryAccessCheck } from '../location/libraryAccess'
import type { LibraryFolder } from '../location/libraryFolder'
import type { LibraryRecord, StoredCollection } from './libraryRecord'
import type { Manifests } from './manifests'
import { findFilesMissingInCollectionFolder } from './missingFiles'
import type { WritesAndFolderMoves } from '../pictures/writesAndFolderMoves'

/**
 * The fields to change, or a function that gets the current state and returns these fields. If the function returns
 * null, nothing changes.
 */
export type CollectionPatch =
  Partial<CollectionState> | ((current: CollectionState) => Partial<CollectionState> | null)

export interface CollectionsContext {
  folder: LibraryFolder
  access: LibraryAccessCheck
  record: LibraryRecord
  manifests: Manifests
  writes: WritesAndFolderMoves
  now(): number
  isoNow(): string
}

export const DEFAULT_DOWNLOADS_COLLECTION_ID = 'system-downloads'

const METADATA_FIELDS = ['name', 'emoji', 'description', 'color', 'userId'] as const

/**
 * The state of each collection. It is combined from the file `manifest.json` in the collection's folder and from what
 * Orvella's data folder says about the collection.
 */
export class CollectionStates {
  defaultDownloadsCollectionId = DEFAULT_DOWNLOADS_COLLECTION_ID

  constructor(private readonly context: CollectionsContext) {}

  /**
   * Returns the state on which changes and syncs are based. For an unknown id, this is the state of a new, empty
   * collection. Throws if the collection's manifest exists but can't be read at the moment.
   */
  async getCollectionState(collectionId: string): Promise<CollectionState> {
    return (await this.read(collectionId)).state
  }

  /**
   * Returns the states for the window to show. Unlike `getCollectionState`, this also lists missing files, and returns
   * the last known state if a manifest can't be read. Before that, it saves pictures that only a conflicted copy of a
   * manifest lists. May ask the user for access to the save folder.
   */
  async getCollectionStates(collectionIds: readonly string[] = []): Promise<Record<string, CollectionState>> {
    const { folder, access } = this.context
    if (folder.hasConfiguredLibrary()) await access.askForMissingLibraryAccessOrThrow()
    // If the user has deleted the library's folder, this creates it again.
    const isLibraryThere = await folder.isAvailable().catch(() => false)
    const states = await Promise.all(
      collectionIds.map(async (id) => {
        // Each access to a NAS that is off can take seconds, so nothing more is read from it.
        if (!isLibraryThere) {
          return { ...withMissingFiles(await this.getLastKnownStateToShow(id)), isLibraryAway: true }
        }
        if (idIfSafeFolderName(id) !== null) await this.addPicturesOfConflictedCopies(id)
        // Reading both at the same time is much faster for a user with many collections.
        const [state, fileNames] = await Promise.all([
          this.getCollectionState(id).catch(() => this.getLastKnownStateToShow(id)),
          folder.listArtifactFileNames(id).catch(() => []),
        ])
        // If the folder can't be read, none of its files can be shown.
        const missing = findFilesMissingInCollectionFolder(folder, state, fileNames)
        return withMissingFiles(state, await missing.catch(() => state.localArtifacts))
      }),
    )
    return Object.fromEntries(states.map((state) => [state.collectionId, state]))
  }

  /**
   * Leaves out missing files if another computer that shares the library has deleted the collection's manifest. A
   * manifest is only deleted together with the collection or its last file, so these files were removed on purpose.
   */
  private async withoutFilesRemovedElsewhere(state: CollectionState): Promise<CollectionState> {
    const { folder, manifests } = this.context
    if (state.localArtifacts.length === 0 || !(await folder.isAvailable())) return state
    const missing = await findFilesMissingInCollectionFolder(folder, state)
    const isRemoved =
      missing.length > 0 &&
      (await folder.mayBeSharedOrDisconnected()) &&
      (await manifests.isMissing(state.collectionId))
    if (!isRemoved) return state
    return { ...state, localArtifacts: state.localArtifacts.filter((file) => !missing.includes(file)) }
  }

  /** Changes a collection, or creates it if there is none with this id. */
  setCollectionState(collectionId: string, patch: CollectionPatch): Promise<CollectionState> {
    return this.context.record.runExclusive(() => this.setCollectionStateInsideLock(collectionId, patch))
  }

  /**
   * Like `setCollectionState`. Call this only inside `LibraryRecord.runExclusive`. The manifest is written first,
   * because it takes precedence over the `LibraryRecord`. So the change isn't lost if the `LibraryRecord` can't be
   * written.
   */
  async setCollectionStateInsideLock(collectionId: string, patch: CollectionPatch): Promise<CollectionState> {
    const { record, manifests } = this.context
    const id = requireIdUsableAsFolderName(collectionId)
    const { state: current, isNasOff } = await this.read(id)
    const changes = typeof patch === 'function' ? patch(current) : patch
    if (!changes) return current
    const now = this.context.isoNow()
    const next = normalizeCollectionState(
      {
        ...current,
        ...changes,
        createdAt: current.createdAt ?? changes.createdAt ?? now,
        updatedAt: now,
      },
      id,
    )
    if (!isNasOff) {
      await this.requireLibraryIfNeededBy(current, next)
      await manifests.syncManifestWithState(next)
    } else if ([current, next].some(needsCollectionFolder)) {
      // The NAS may be on again by now, but `current` may lack pictures of other computers, so it isn't saved.
      throw codedError('LIBRARY_AWAY', LIBRARY_AWAY_MESSAGE)
    }
    const state = record.readState()
    await record.writeStateOrThrow({ ...state, collections: { ...state.collections, [id]: next } })
    return next
  }

  /** Throws if one of the collections has a folder in the library and the library's drive isn't connected. */
  async requireLibraryIfNeededBy(...states: CollectionState[]): Promise<void> {
    if (states.some(needsCollectionFolder)) await this.context.folder.requireLibrary()
  }

  /** Changes only the given fields. Also stores them for a collection that has no files on this computer. */
  async updateCollectionMetadata(
    collectionId: string,
    metadata: CollectionMetadata,
  ): Promise<CollectionState> {
    if (!collectionId) throw new Error('Missing collection id')
    const given = METADATA_FIELDS.filter((field) => Object.hasOwn(metadata ?? {}, field))
    const patch = Object.fromEntries(
      given.map((field) => [field, metadata[field] || (field === 'description' ? '' : null)]),
    )
    const state = await this.setCollectionState(collectionId, (current) =>
      given.some((field) => patch[field] !== current[field]) ? patch : null,
    )
    await this.requireLibraryIfNeededBy(state)
    return state
  }

  /** The name that this computer has stored, or null. Doesn't need the library's drive. */
  findStoredCollectionName(collectionId: string): string | null {
    return this.context.record.readCollection(collectionId)?.name || null
  }

  /**
   * The collections that have a folder in the library, after `repairAndListCollections` has repaired them. Empty if the
   * user has chosen no save folder. May ask the user for access to this folder. The window asks the account for all
   * other collections.
   */
  async getCollectionSummaries(): Promise<CollectionSummary[]> {
    const { folder, access } = this.context
    if (!folder.hasConfiguredLibrary()) return []
    await access.askForMissingLibraryAccessOrThrow()
    const states = await repairAndListCollections({ ...this.context, collections: this })
    return states.map((state) => this.listEntryForWindow(state)).sort(compareBySystemThenName)
  }

  private addPicturesOfConflictedCopies(id: string): Promise<void> {
    return addPicturesOfConflictedCopies({ ...this.context, collections: this }, id)
  }

  /**
   * What this computer has stored about a collection whose manifest can't be read at the moment. It may lack pictures
   * of other computers, so it may be shown, but never saved.
   */
  async getLastKnownStateToShow(id: string): Promise<CollectionState> {
    const state = await this.combineWithManifest(id, null)
    const isDownloads = id === this.defaultDownloadsCollectionId
    return { ...state, ...(isDownloads && patchToCompleteDownloadsCollection(state, this.context.isoNow())) }
  }

  listEntryForWindow(state: CollectionState): CollectionSummary {
    return buildCollectionSummary(state, this.context.now())
  }

  ensureDefaultDownloadsCollection(): Promise<CollectionState> {
    return this.context.record.runExclusive(() => this.ensureDefaultDownloadsCollectionInsideLock())
  }

  /** Creates the Downloads collection, or adds what it lacks. If it is complete, nothing is written. */
  async ensureDefaultDownloadsCollectionInsideLock(): Promise<CollectionState> {
    const id = this.defaultDownloadsCollectionId
    const { state, hasNeededManifest } = await this.read(id)
    const missing = patchToCompleteDownloadsCollection(state, this.context.isoNow())
    if (!missing && hasNeededManifest) return state
    return this.setCollectionStateInsideLock(id, missing ?? {})
  }

  /** If `isNasOff` is true, the state may lack pictures of other computers, so it must not replace the manifest. */
  private async read(
    collectionId: string,
  ): Promise<{ state: CollectionState; hasNeededManifest: boolean; isNasOff: boolean }> {
    const id = idIfSafeFolderName(collectionId)
    if (id === null) {
      const state = createDefaultCollectionState(collectionId)
      return { state, hasNeededManifest: false, isNasOff: false }
    }
    const { folder, manifests } = this.context
    const manifest = await manifests.readManifest(id).catch(async (error: unknown) => {
      // While a NAS is off, Windows doesn't report its files as missing, but gives other errors.
      if (await folder.exists(folder.getBaseDir())) throw error
      return 'nas-off'
    })
    if (typeof manifest === 'string') {
      return { state: await this.combineWithManifest(id, null), hasNeededManifest: false, isNasOff: true }
    }
    const state = await this.combineWithManifest(id, manifest)
    return {
      state: manifest ? state : await this.withoutFilesRemovedElsewhere(state),
      hasNeededManifest: manifest !== null || !folder.hasConfiguredLibrary(),
      isNasOff: false,
    }
  }

  /**
   * Combines what Orvella's data folder says about a collection with the collection's manifest. Also corrects paths and
   * leaves out removed pictures, like `withCurrentPathsAndStatus`. `manifest` is null if the collection has no manifest or
   * if the manifest can't be read at the moment. If it can't be read, the result may lack pictures of other computers, so
   * it may be shown, but never saved.
   */
  async combineWithManifest(id: string, manifest: CollectionState | null): Promise<CollectionState> {
    const stored = this.context.record.readCollection(id)
    // The stored object must not be changed, so it is copied. The copy leaves out the list of files if the manifest has
    // one, because copying a long list is slow.
    const runtime = structuredClone(manifest ? { ...stored, localArtifacts: [] } : stored)
    const state = normalizeCollectionState(runtime, id)
    return this.withCurrentPathsAndStatus(manifest ? mergePreferringManifest(state, manifest) : state, stored)
  }

  /**
   * Corrects the paths of a collection's files, leaves out those that were removed, adds photos that another computer has
   * overwritten in the manifest, and marks an interrupted conversion as failed.
   */
  async withCurrentPathsAndStatus(
    state: CollectionState,
    stored: StoredCollection | null,
  ): Promise<CollectionState> {
    const { collectionId, conversionStatus } = state
    const removedIds = joinLatestRemovedIds(stored, state)
    const overwritten = await this.findOverwrittenPhotos(state, stored, removedIds)
    const listed = await this.withOwnFiles(collectionId, [...state.localArtifacts, ...overwritten], stored)
    const removed = wasRestoredByUser(state, stored)
      ? undefined
      : await this.findStillRemoved(listed, removedIds)
    const isCutOff = conversionStatus === 'converting' && !this.context.writes.isConverting(collectionId)
    return {
      ...state,
      localArtifacts: withoutRemoved(listed, removed),
      removedAssetIds: removed,
      ...(isCutOff && { conversionStatus: 'failed', lastError: 'The conversion was interrupted.' }),
    }
  }

  /**
   * Returns photos that are in this computer's record of the collection, but neither in the manifest nor among the
   * removed pictures. If two computers add photos to a shared library at the same time, each may replace the other's
   * manifest. Files of catalogue pictures are left out, because a conversion replaces them without listing them as
   * removed.
   */
  private async findOverwrittenPhotos(
    { collectionId, localArtifacts }: CollectionState,
    stored: StoredCollection | null,
    removedIds: readonly string[] = [],
  ): Promise<LocalArtifact[]> {
    const known = new Set([...localArtifacts.map(({ assetId }) => assetId), ...removedIds])
    const unlisted = normalizeCollectionState(stored, collectionId).localArtifacts.filter(
      ({ assetId, sourceKind }) => sourceKind !== 'remote' && !known.has(assetId),
    )
    if (unlisted.length === 0) return []
    const names = new Set(await this.context.folder.listArtifactFileNames(collectionId))
    const hasFile = ({ localPath }: LocalArtifact) => names.has(fileNameOf(localPath))
    // Users may have added the same photo on both computers, and then want to see it only once.
    const hashes = new Set(localArtifacts.filter(hasFile).map(({ fileHash }) => fileHash))
    const isDouble = ({ fileHash }: LocalArtifact) => Boolean(fileHash && hashes.has(fileHash))
    return structuredClone(unlisted.filter((photo) => hasFile(photo) && !isDouble(photo)))
  }

  /**
   * Returns the ids of removed pictures, without those that are listed and have a file again: the user has restored
   * them from a backup.
   */
  private async findStillRemoved(
    listed: readonly LocalArtifact[],
    removed: string[] | undefined,
  ): Promise<string[] | undefined> {
    const listedAgain = listed.filter(({ assetId }) => removed?.includes(assetId))
    if (listedAgain.length === 0) return removed
    const { folder } = this.context
    const found = await Promise.all(listedAgain.map(({ localPath }) => folder.exists(localPath)))
    const restored = new Set(listedAgain.filter((_, index) => found[index]).map(({ assetId }) => assetId))
    return removed?.filter((assetId) => !restored.has(assetId))
  }

  private async withOwnFiles(
    collectionId: string,
    artifacts: LocalArtifact[],
    stored: StoredCollection | null,
  ): Promise<LocalArtifact[]> {
    const { folder } = this.context
    const collectionDir = folder.getCollectionDir(collectionId)
    if (artifacts.every((artifact) => isInCollectionFolder(artifact, collectionDir))) return artifacts
    const artifactsDir = folder.getArtifactsDir(collectionId)
    const names = await folder.listArtifactFileNames(collectionId).catch(() => [])
    const recorded = normalizeCollectionState(stored, collectionId).localArtifacts
    const recordedPaths = new Map(recorded.map(({ assetId, localPath }) => [assetId, localPath]))
    const own = { collectionDir, artifactsDir, names: new Set(names), recordedPaths }
    return artifacts.map((artifact) => withPathsInCollectionFolder(artifact, own))
  }
}

/** Adds the ids of missing files to the state, if there are any. */
const withMissingFiles = (state: CollectionState, missing = state.localArtifacts): CollectionState =>
  missing.length > 0 ? { ...state, missingFiles: missing.map(({ assetId }) => assetId) } : state

/**
 * Whether the user has restored a collection that was deleted on this computer. It then has the same list as before the
 * deletion, but a cloud folder may not have downloaded its files yet. A different list comes from another computer,
 * which changed the collection before it knew of the deletion.
 */
const wasRestoredByUser = (state: CollectionState, stored: StoredCollection | null): boolean =>
  stored?.createdAt === null && state.localArtifacts.length > 0 && state.updatedAt === stored.updatedAt

/** Returns the id as a string. Throws if it can't be the name of the collection's folder. */
export function requireIdUsableAsFolderName(collectionId: unknown): string {
  const id = idIfSafeFolderName(collectionId)
  if (id === null) throw new Error('Invalid collection id')
  return id
}
