import type {
  CollectionState,
  DeletionOptions,
  LocalArtifact,
  ReconcileRequest,
} from '../../../shared/bridge/library'
import { createDefaultCollectionState, patchForNewArtifactList } from '../records/collectionRecords'
import { requireIdUsableAsFolderName, type CollectionStates } from '../records/collectionStates'
import type { LibraryFolder } from '../location/libraryFolder'
import type { Disks } from '../location/moveFolder'
import type { LibraryRecord } from '../records/libraryRecord'
import type { Manifests } from '../records/manifests'
import type { WritesAndFolderMoves } from './writesAndFolderMoves'
import { alignArtifactsWithAccount } from './alignArtifactsWithAccount'
import type { UnneededFiles } from './unneededFiles'

/** A disk with less free space than this counts as full. A collection's list of files always needs less. */
const FULL_BELOW_BYTES = 16 * 1024 * 1024

export interface RemovalsContext {
  folder: LibraryFolder
  record: LibraryRecord
  manifests: Manifests
  collections: CollectionStates
  unneeded: UnneededFiles
  writes: WritesAndFolderMoves
  disks: Disks
  userData: string
  isoNow(): string
}

/**
 * Removes pictures and collections from the library: first their records, then their files. Files that a collage, a
 * scene or an automation uses stay.
 */
export class Removals {
  constructor(private readonly context: RemovalsContext) {}

  removeLocalArtifact(collectionId: string, ...assetIds: string[]): Promise<CollectionState> {
    return this.changeListAndDeleteFiles(collectionId, ({ localArtifacts }) => {
      const kept = localArtifacts.filter(({ assetId }) => !assetIds.includes(assetId))
      return kept.length < localArtifacts.length ? kept : null
    })
  }

  /** Changes a collection's list of files to match the account's list. The window has decided which files to remove. */
  matchWithAccount(
    collectionId: string,
    request: Omit<ReconcileRequest, 'collectionId'>,
  ): Promise<CollectionState> {
    return this.changeListAndDeleteFiles(collectionId, ({ localArtifacts }) => {
      const { kept, hasChanged } = alignArtifactsWithAccount(localArtifacts, request, this.context.isoNow())
      return hasChanged ? kept : null
    })
  }

  /**
   * Deletes a collection and its files. With `unlessItHasOwnPhotos`, returns false and keeps the collection if it
   * contains the user's own photos, or if pictures are being added to it.
   */
  deleteCollection(
    collectionId: string,
    { unlessItHasOwnPhotos = false }: DeletionOptions = {},
  ): Promise<boolean> {
    const { record, manifests, collections, unneeded, writes } = this.context
    return record.runExclusive(async () => {
      const id = requireIdUsableAsFolderName(collectionId)
      const state = await collections.getCollectionState(id)
      if (state.isProtected || id === collections.defaultDownloadsCollectionId) {
        throw new Error('This collection is managed by Orvella and cannot be deleted.')
      }
      const hasOwnPhotos = state.localArtifacts.some(({ sourceKind }) => sourceKind !== 'remote')
      if (unlessItHasOwnPhotos && (hasOwnPhotos || writes.isWriting(id))) return false
      await collections.requireLibraryIfNeededBy(state)
      // If the manifest stayed, the deleted collection would appear again.
      await manifests.removeManifest(id)
      const before = record.readState()
      const { [id]: _collection, ...others } = before.collections
      const { [id]: _syncs, ...otherSyncs } = before.tvSync
      // Another computer that shares the library may add a photo before it learns of the deletion. The collection then
      // comes back with its old list, from which these pictures must be removed again.
      const { removedAssetIds } = patchForNewArtifactList(state, [])
      const { updatedAt } = state
      const removed = removedAssetIds && {
        [id]: { ...createDefaultCollectionState(id), updatedAt, removedAssetIds },
      }
      const save = () =>
        record.writeStateOrThrow({ ...before, collections: { ...others, ...removed }, tvSync: otherSyncs })
      try {
        await save().catch(async (error: unknown) => {
          if (!(await this.isDiskFull())) throw error
          await unneeded.deleteUnneededFilesOf(state.localArtifacts, [])
          await save()
        })
      } catch (error) {
        await manifests.syncManifestWithState(state).catch(() => {})
        throw error
      }
      await unneeded.deleteUnneededFilesOf(state.localArtifacts, [])
      await unneeded.deleteFolderExceptNeededPhotos(id)
      // Tells running tasks to delete the pictures that they still write into this collection. Called last, because a
      // task may have begun during the deletion.
      writes.markWritesAsOrphans(id)
      return true
    })
  }

  /** Whether the disk of the library or of the data folder is too full to save a collection's changed list of files. */
  private async isDiskFull(): Promise<boolean> {
    const { disks, folder, userData } = this.context
    const free = await Promise.all(
      [folder.getBaseDir(), userData].map((path) => disks.freeBytes(path).catch(() => Infinity)),
    )
    return Math.min(...free) < FULL_BELOW_BYTES
  }

  /**
   * Changes a collection's list of files, and deletes files that are no longer listed. `edit` returns the new list, or
   * null for no change.
   */
  private changeListAndDeleteFiles(
    collectionId: string,
    edit: (current: CollectionState) => LocalArtifact[] | null,
  ): Promise<CollectionState> {
    const { record, collections, unneeded } = this.context
    return record.runExclusive(async () => {
      let before: LocalArtifact[] = []
      let after: LocalArtifact[] = []
      const save = () =>
        collections.setCollectionStateInsideLock(collectionId, (current) => {
          const edited = edit(current)
          if (!edited) return null
          before = current.localArtifacts
          after = edited
          return patchForNewArtifactList(current, edited)
        })
      const state = await save().catch(async (error: unknown) => {
        if (!(await this.isDiskFull())) throw error
        // Deleting the files first makes room for the new list.
        await unneeded.deleteUnneededFilesOf(before, after)
        return save()
      })
      await unneeded.deleteUnneededFilesOf(before, state.localArtifacts)
      return state
    })
  }
}
