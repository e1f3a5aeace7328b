/*
 * Keeps the record of a library move and rewrites the stored photo paths when the move is
 * completed. The save folder in use decides the outcome: if it is the move's target, manifests and
 * state get the new paths and a copied old library is deleted; otherwise the leftovers beside the
 * target are removed. The pending entry is cleared last, so a completion that fails earlier can be
 * tried again.
 */
import { resolve } from 'node:path'
import type { CollectionState, LocalArtifact } from '../../../shared/bridge/library'
import { rewriteArtifactPaths } from '../artifactPaths'
import { normalizeCollectionState } from '../collectionRecords'
import type { Collections } from '../collections'
import { collectionsFolder } from './libraryFolder'
import type { LibraryFolder } from './libraryFolder'
import type { LibraryRecord, PendingLibraryRebase } from '../libraryRecord'
import type { Manifests } from '../manifests'
import { deleteLeftoversBeside, deleteCopiedFolder } from './moveFolder'
import type { Disks } from './moveFolder'

export interface LibraryMoveContext {
  folder: LibraryFolder
  record: LibraryRecord
  manifests: Manifests
  collections: Collections
  disks: Disks
  isoNow(): string
}

/**
 * Null equals only null. Other paths are compared after `resolve`, so "/photos/" and
 * "/photos/a/.." are the same folder.
 */
export const isSameFolder = (one: string | null, other: string | null): boolean =>
  one === null || other === null ? one === other : resolve(one) === resolve(other)

/**
 * Updates the stored paths of all files after the library has moved. The move is recorded before it begins, so that the
 * next start can finish it if the host ends in between. Call these methods only inside `LibraryRecord.runExclusive`.
 */
export class PathRebase {
  constructor(private readonly context: LibraryMoveContext) {}

  pending(): PendingLibraryRebase | null {
    // An entry without `from` or `to` counts as no move. A missing `isCopied` reads as false, so
    // the old folder isn't deleted on a doubtful record.
    const { from, to, startedAt = '', isCopied } = this.context.record.readState().pendingLibraryRebase ?? {}
    return from && to ? { from, to, startedAt, isCopied: isCopied === true } : null
  }

  /** Records a pending move. Without arguments, it deletes the record of the move, because the move has ended. */
  async setPendingLibraryRebase(from?: string, to?: string, isCopied = false): Promise<void> {
    const { record, isoNow } = this.context
    // The old entry is taken out first, so that a call without arguments writes a state that lacks
    // the key.
    const { pendingLibraryRebase: _before, ...state } = record.readState()
    const pending = from && to && { from, to, startedAt: isoNow(), ...(isCopied && { isCopied }) }
    await record.writeStateOrThrow(pending ? { ...state, pendingLibraryRebase: pending } : state)
  }

  async completePendingLibraryRebase(): Promise<boolean> {
    const pending = this.pending()
    if (!pending) return false
    const { folder, disks } = this.context
    const { from, to, isCopied } = pending
    const hasMoved = isSameFolder(to, folder.saveFolderPath)
    if (hasMoved) {
      await this.rebaseCollectionPaths(from)
      // The old library is deleted last, when all stored paths lead to the new library.
      if (isCopied) await folder.withAccess(() => deleteCopiedFolder(collectionsFolder(from), disks), from)
    } else await folder.withAccess(() => deleteLeftoversBeside(collectionsFolder(to)), to).catch(() => {})
    // Failed cleaning beside the target is ignored and still leads here. An error while rewriting
    // paths or deleting the old library skips this line, so the entry stays.
    await this.setPendingLibraryRebase()
    return hasMoved
  }

  async rebaseCollectionPaths(previousSaveFolder: string): Promise<void> {
    const { folder, record, manifests, collections } = this.context
    const from = collectionsFolder(previousSaveFolder)
    const to = folder.getBaseDir()
    if (!folder.hasConfiguredLibrary() || isSameFolder(from, to)) return
    const state = record.readState()
    const changed: Record<string, CollectionState> = {}
    const ids = await folder.listCollectionIds()
    for (const id of ids) {
      const manifest = await manifests.readManifest(id)
      // Null means that there is no manifest or that no path in it changes, and then nothing is
      // written for this collection.
      const localArtifacts = manifest && this.rewritten(manifest.localArtifacts, from, to)
      if (!localArtifacts) continue
      const moved = await collections.combineWithManifest(id, { ...manifest, localArtifacts })
      changed[id] = { ...moved, updatedAt: this.context.isoNow() }
      await manifests.writeManifestFromState(changed[id])
    }
    // Ids listed in the library folder were handled through their manifests. The next loop covers
    // those that only the record knows.
    const seen = new Set(ids)
    for (const [id, stored] of Object.entries(state.collections)) {
      if (seen.has(id)) continue
      const known = normalizeCollectionState(stored, id)
      const localArtifacts = this.rewritten(known.localArtifacts, from, to)
      if (localArtifacts) changed[id] = { ...known, localArtifacts, updatedAt: this.context.isoNow() }
    }
    if (Object.keys(changed).length === 0) return
    // `state` was read before the loops, so a change to the record in between would be overwritten
    // here. This is why the caller must hold the exclusive run.
    await record.writeStateOrThrow({ ...state, collections: { ...state.collections, ...changed } })
  }

  private rewritten(artifacts: LocalArtifact[], from: string, to: string): LocalArtifact[] | null {
    const list = rewriteArtifactPaths(artifacts, from, to)
    // Compares by identity, so `rewriteArtifactPaths` must return the same object for an artifact
    // that it leaves alone.
    return list.some((artifact, i) => artifact !== artifacts[i]) ? list : null
  }
}
