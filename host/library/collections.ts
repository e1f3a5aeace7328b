import { readdir } from 'node:fs/promises'
import type {
  CollectionMetadata,
  CollectionState,
  CollectionSummary,
  LocalArtifact,
} from '../../shared/bridge/library'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { toFolderId } from '../storage/folderId'
import { isOwnFile, toOwnFile } from './artifactPaths'
import {
  buildCollectionSummary,
  compareSummaries,
  completeDownloads,
  createDefaultCollectionState,
  mergeManifest,
  normalizeCollectionState,
  shouldPersistCollectionManifest,
} from './collectionRecords'
import type { LibraryAccessCheck } from './libraryAccess'
import type { LibraryFolder } from './libraryFolder'
import type { LibraryRecord, StoredCollection } from './libraryRecord'
import type { Manifests } from './manifests'
import type { PhotoWrites } from './photoWrites'

/** What changes, seen from the state at that moment; null leaves everything as it is. */
export type CollectionPatch =
  Partial<CollectionState> | ((current: CollectionState) => Partial<CollectionState> | null)

export interface CollectionsContext {
  folder: LibraryFolder
  access: LibraryAccessCheck
  record: LibraryRecord
  manifests: Manifests
  writes: PhotoWrites
  now(): number
  isoNow(): string
}

export const DEFAULT_DOWNLOADS_COLLECTION_ID = 'system-downloads'

const METADATA_FIELDS = ['name', 'emoji', 'description', 'color', 'userId'] as const

/** What this computer knows of each collection: the manifest in its folder, and the store's record behind it. */
export class Collections {
  defaultDownloadsCollectionId = DEFAULT_DOWNLOADS_COLLECTION_ID

  constructor(private readonly context: CollectionsContext) {}

  /** An id that nobody knows has the defaults. */
  async getCollectionState(collectionId: string): Promise<CollectionState> {
    return (await this.read(collectionId)).state
  }

  async getCollectionStates(collectionIds: readonly string[] = []): Promise<Record<string, CollectionState>> {
    const { folder, access } = this.context
    if (folder.hasConfiguredLibrary()) await access.requireLibraryAccess()
    const states = await Promise.all(collectionIds.map((id) => this.getCollectionState(id)))
    return Object.fromEntries(states.map((state) => [state.collectionId, state]))
  }

  /**
   * The files from which this computer's collages were made. Those of photos that came out of a mail lie among the
   * temporary ones, and there is no other copy to edit the collage with.
   */
  getPhotosOfCollages(): Set<string> {
    const { collections } = this.context.record.readState()
    const cells = Object.entries(collections)
      .flatMap(([id, stored]) => normalizeCollectionState(stored, id).localArtifacts)
      .flatMap(({ recipe }) => (isCollageRecipe(recipe) ? recipe.cells : []))
    return new Set(cells.flatMap((cell) => cell?.image?.localPath ?? []))
  }

  setCollectionState(collectionId: string, patch: CollectionPatch): Promise<CollectionState> {
    return this.context.record.runExclusive(() => this.setCollectionStateUnlocked(collectionId, patch))
  }

  /**
   * For tasks that are in the queue already. The manifest is written first: it is the one that is believed, so a
   * refused second write can't hide what the first one says.
   */
  async setCollectionStateUnlocked(collectionId: string, patch: CollectionPatch): Promise<CollectionState> {
    const { record, manifests } = this.context
    const id = requireCollectionId(collectionId)
    const current = await this.getCollectionState(id)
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
    await this.requireLibraryFor(current, next)
    await manifests.syncManifestWithState(next)
    const state = record.readState()
    await record.writeStateOrThrow({ ...state, collections: { ...state.collections, [id]: next } })
    return next
  }

  /** Fails while the library that has one of these is away. The account's own collections have nothing there. */
  async requireLibraryFor(...states: CollectionState[]): Promise<void> {
    if (states.some(shouldPersistCollectionManifest)) await this.context.folder.requireLibrary()
  }

  async updateCollectionMetadata(
    collectionId: string,
    metadata: CollectionMetadata,
  ): Promise<CollectionState> {
    if (!collectionId) throw new Error('Missing collection id')
    const given = METADATA_FIELDS.filter((field) => Object.hasOwn(metadata ?? {}, field))
    const patch = Object.fromEntries(
      given.map((field) => [field, metadata[field] || (field === 'description' ? '' : null)]),
    )
    return this.setCollectionState(collectionId, () => (given.length > 0 ? patch : null))
  }

  /** The collections that have a folder in the library. The account's others are the window's business. */
  async getCollectionSummaries(): Promise<CollectionSummary[]> {
    const { folder, access } = this.context
    if (!folder.hasConfiguredLibrary()) return []
    await access.requireLibraryAccess()
    const states = (await folder.isThere()) ? await this.findInLibrary() : await this.remember()
    return states.map((state) => this.summarize(state)).sort(compareSummaries)
  }

  private async findInLibrary(): Promise<CollectionState[]> {
    const { folder, record, manifests } = this.context
    const ids = await folder.listCollections()
    const states = await Promise.all(
      ids.map(async (id) => {
        const manifest = await manifests.readManifest(id)
        return manifest && this.present(manifest, record.readCollection(id))
      }),
    )
    const listed = states.filter((state) => state !== null)
    const downloads = listed.find(({ collectionId }) => collectionId === this.defaultDownloadsCollectionId)
    if (!downloads || completeDownloads(downloads, this.context.isoNow())) {
      if (downloads) listed.splice(listed.indexOf(downloads), 1)
      listed.push(await this.ensureDefaultDownloadsCollection())
    }
    return listed
  }

  /** What the library held when it was last within reach. */
  private async remember(): Promise<CollectionState[]> {
    const ids = Object.keys(this.context.record.readState().collections)
    const states = await Promise.all(ids.map((id) => this.describe(id, null)))
    return states.filter(shouldPersistCollectionManifest)
  }

  summarize(state: CollectionState): CollectionSummary {
    return buildCollectionSummary(state, this.context.now())
  }

  ensureDefaultDownloadsCollection(): Promise<CollectionState> {
    return this.context.record.runExclusive(() => this.ensureDefaultDownloadsCollectionUnlocked())
  }

  /** Writes only where something is missing. */
  async ensureDefaultDownloadsCollectionUnlocked(): Promise<CollectionState> {
    const id = this.defaultDownloadsCollectionId
    const { state, isWhereItBelongs } = await this.read(id)
    const missing = completeDownloads(state, this.context.isoNow())
    if (!missing && isWhereItBelongs) return state
    return this.setCollectionStateUnlocked(id, missing ?? {})
  }

  /** Deletes what a collection no longer lists, and nothing outside the library: a manifest may name any file. */
  async deleteFilesOf(gone: readonly LocalArtifact[], listed: readonly LocalArtifact[]): Promise<void> {
    const { folder } = this.context
    const kept = new Set(listed.flatMap(pathsOf))
    const paths = new Set(gone.flatMap(pathsOf).filter((path) => !kept.has(path)))
    await Promise.all(
      [...paths].map(async (path) => ((await folder.holds(path)) ? folder.deleteFileQuietly(path) : null)),
    )
  }

  private async read(collectionId: string): Promise<{ state: CollectionState; isWhereItBelongs: boolean }> {
    const id = toFolderId(collectionId)
    if (id === null) {
      return { state: createDefaultCollectionState(collectionId), isWhereItBelongs: false }
    }
    const manifest = await this.context.manifests.readManifest(id)
    return {
      state: await this.describe(id, manifest),
      isWhereItBelongs: manifest !== null || !this.context.folder.hasConfiguredLibrary(),
    }
  }

  /** What the record and a manifest say together. */
  async describe(id: string, manifest: CollectionState | null): Promise<CollectionState> {
    const stored = this.context.record.readCollection(id)
    // A copy, since the store holds the original; of the long list of files only where it counts.
    const runtime = structuredClone(manifest ? { ...stored, localArtifacts: [] } : stored)
    const state = normalizeCollectionState(runtime, id)
    return this.present(manifest ? mergeManifest(state, manifest) : state, stored)
  }

  /** A state as others see it: with its own files, and without a conversion that nobody is at work on. */
  private async present(state: CollectionState, stored: StoredCollection | null): Promise<CollectionState> {
    const { collectionId, conversionStatus } = state
    const isCutOff = conversionStatus === 'converting' && !this.context.writes.isConverting(collectionId)
    return {
      ...state,
      localArtifacts: await this.withOwnFiles(collectionId, state.localArtifacts, stored),
      ...(isCutOff && { conversionStatus: 'failed', lastError: 'The conversion was interrupted.' }),
    }
  }

  private async withOwnFiles(
    collectionId: string,
    artifacts: LocalArtifact[],
    stored: StoredCollection | null,
  ): Promise<LocalArtifact[]> {
    const { folder } = this.context
    const collectionDir = folder.getCollectionDir(collectionId)
    if (artifacts.every((artifact) => isOwnFile(artifact, collectionDir))) return artifacts
    const artifactsDir = folder.getArtifactsDir(collectionId)
    const names = await folder.withAccess(() => readdir(artifactsDir)).catch(() => [])
    const recorded = normalizeCollectionState(stored, collectionId).localArtifacts
    const recordedPaths = new Map(recorded.map(({ assetId, localPath }) => [assetId, localPath]))
    const own = { collectionDir, artifactsDir, names: new Set(names), recordedPaths }
    return artifacts.map((artifact) => toOwnFile(artifact, own))
  }
}

const pathsOf = ({ localPath, thumbnailPath }: LocalArtifact) => [localPath, thumbnailPath].filter(Boolean)

export function requireCollectionId(collectionId: unknown): string {
  const id = toFolderId(collectionId)
  if (id === null) throw new Error('Invalid collection id')
  return id
}
