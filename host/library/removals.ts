import type { CollectionState, LocalArtifact, ReconcileRequest } from '../../shared/bridge/library'
import { withArtifacts } from './collectionRecords'
import { requireCollectionId } from './collections'
import type { Collections } from './collections'
import type { LibraryFolder } from './libraryFolder'
import type { LibraryRecord } from './libraryRecord'
import type { Manifests } from './manifests'
import type { PhotoWrites } from './photoWrites'
import { reconcileArtifacts } from './serverSync'

export interface RemovalsContext {
  folder: LibraryFolder
  record: LibraryRecord
  manifests: Manifests
  collections: Collections
  writes: PhotoWrites
  isoNow(): string
}

/** Takes pictures and collections out of the library: first out of the records, then off the disk. */
export class Removals {
  constructor(private readonly context: RemovalsContext) {}

  removeLocalArtifact(collectionId: string, assetId: string): Promise<CollectionState> {
    return this.change(collectionId, ({ localArtifacts }) => {
      const kept = localArtifacts.filter((artifact) => artifact.assetId !== assetId)
      return kept.length < localArtifacts.length ? kept : null
    })
  }

  /** Removes every file that it is told to: which ones were deleted elsewhere is for the window to know. */
  reconcileServerArtifacts(
    collectionId: string,
    request: Omit<ReconcileRequest, 'collectionId'>,
  ): Promise<CollectionState> {
    return this.change(collectionId, ({ localArtifacts }) => {
      const { kept, hasChanged } = reconcileArtifacts(localArtifacts, request, this.context.isoNow())
      return hasChanged ? kept : null
    })
  }

  /** Tells which files are gone. Fails when the whole library is away, since then all would seem to be. */
  async ensureArtifactsExist(
    collectionId: string,
  ): Promise<{ artifacts: LocalArtifact[]; missing: LocalArtifact[] }> {
    const { folder, collections } = this.context
    const state = await collections.getCollectionState(collectionId)
    await collections.requireLibraryFor(state)
    const { localArtifacts: artifacts } = state
    const exist = await folder.withAccess(() =>
      Promise.all(artifacts.map(({ localPath }) => folder.exists(localPath))),
    )
    return { artifacts, missing: artifacts.filter((_artifact, i) => !exist[i]) }
  }

  deleteCollectionState(collectionId: string): Promise<true> {
    const { folder, record, manifests, collections, writes } = this.context
    return record.runExclusive(async () => {
      const id = requireCollectionId(collectionId)
      const state = await collections.getCollectionState(id)
      if (state.isProtected || id === collections.defaultDownloadsCollectionId) {
        throw new Error('This collection is managed by Orvella and cannot be deleted.')
      }
      await collections.requireLibraryFor(state)
      // Left behind, it would bring the collection back.
      await manifests.removeManifest(id)
      const before = record.readState()
      const { [id]: _collection, ...others } = before.collections
      const { [id]: _syncs, ...otherSyncs } = before.tvSync
      try {
        await record.writeStateOrThrow({ ...before, collections: others, tvSync: otherSyncs })
      } catch (error) {
        await manifests.syncManifestWithState(state).catch(() => {})
        throw error
      }
      await collections.deleteFilesOf(state.localArtifacts, [])
      await folder.removeDirectoryQuietly(folder.getCollectionDir(id))
      // Last, so that it holds for pictures too that were written into the folder while it went.
      writes.collectionDeleted(id)
      return true as const
    })
  }

  /** A new list of files; null leaves everything as it is. */
  private change(
    collectionId: string,
    edit: (current: CollectionState) => LocalArtifact[] | null,
  ): Promise<CollectionState> {
    const { record, collections } = this.context
    return record.runExclusive(async () => {
      let before: LocalArtifact[] = []
      const state = await collections.setCollectionStateUnlocked(collectionId, (current) => {
        const edited = edit(current)
        if (!edited) return null
        before = current.localArtifacts
        return withArtifacts(current, edited)
      })
      await collections.deleteFilesOf(before, state.localArtifacts)
      return state
    })
  }
}
