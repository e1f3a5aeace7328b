/*
 * Gives a collection a new id in its folder, its record entries and its manifest. After the ids
 * are checked, new writes are held back and the record's queue is taken; only then is the state
 * read and its renamed copy built. The folder move, the record and the manifest follow in this
 * order. A failure after the move undoes the folder and manifest, then writes back the earlier
 * record.
 */
import type { CollectionState, CollectionSummary, PromotionRequest } from '../../../shared/bridge/library'
import { rewriteArtifactPaths } from './artifactPaths'
import { requireIdUsableAsFolderName, type CollectionStates } from './collectionStates'
import type { LibraryFolder } from '../location/libraryFolder'
import { ownPropertyOrNull, type LibraryRecord } from './libraryRecord'
import type { Manifests } from './manifests'
import { moveFolder, type Disks } from '../location/moveFolder'
import type { WritesAndFolderMoves } from '../pictures/writesAndFolderMoves'

export interface PromotionContext {
  folder: LibraryFolder
  record: LibraryRecord
  manifests: Manifests
  collections: CollectionStates
  writes: WritesAndFolderMoves
  disks: Disks
  isoNow(): string
  /**
   * Receives the two collection ids, not folder paths, while the record's queue is still held. If
   * it throws, the promotion is rolled back.
   */
  collectionMoved?(from: string, to: string): void
}

/**
 * Turns a collection that exists only on this computer into a new collection of the account. The user made it as a
 * guest, or it is missing in the account. The collection and its folder get the id that the account has assigned. If a
 * step fails, the old collection is restored.
 */
export async function promoteLocalOnlyCollection(
  context: PromotionContext,
  { sourceCollectionId, targetCollectionId, userId, restoreMissing = false }: PromotionRequest,
): Promise<CollectionSummary> {
  if (!sourceCollectionId || !targetCollectionId || !userId) {
    throw new Error('Missing collection promotion identifiers')
  }
  const source = requireIdUsableAsFolderName(sourceCollectionId)
  const target = requireIdUsableAsFolderName(targetCollectionId)
  if (source === target) throw new Error('Collection promotion requires a new server id')

  const { writes, record, collections } = context
  return writes.runWhileNewWritesWait(() => {
    writes.throwIfWriting(source)
    // Reading, moving and a possible rollback are one task, because the rollback writes back the
    // whole earlier state and would erase a change made in between.
    return record.runExclusive(async () => {
      const state = await collections.getCollectionState(source)
      throwUnlessPromotable(state, restoreMissing)
      const promoted: CollectionState = {
        ...state,
        collectionId: target,
        userId,
        type: 'local',
        shareDisabled: true,
        isLocalOnly: false,
        localArtifacts: state.localArtifacts.map((artifact) => ({
          ...artifact,
          collectionId: target,
          // With `restoreMissing`, the account no longer has the rows to which these pictures are linked. The links are
          // removed, because it would otherwise look as if another device had deleted the pictures.
          ...(restoreMissing && { serverSync: null }),
        })),
        updatedAt: context.isoNow(),
      }
      return collections.listEntryForWindow(await moveToNewId(context, state, promoted))
    })
  })
}

function throwUnlessPromotable(state: CollectionState, restoreMissing: boolean): void {
  if (state.isSystemCollection || state.isProtected) {
    throw new Error('Only user-created collections can be promoted')
  }
  // `restoreMissing` lifts only this condition: a collection with `isLocalOnly` false passes with
  // it, but a protected one has already been rejected.
  if (!state.isLocalOnly && !restoreMissing) {
    throw new Error('Only user-created local-only collections can be promoted')
  }
}

async function moveToNewId(
  { folder, record, manifests, disks, collectionMoved }: PromotionContext,
  state: CollectionState,
  renamed: CollectionState,
): Promise<CollectionState> {
  const { collectionId: source } = state
  const { collectionId: target } = renamed
  await folder.requireLibrary()
  const from = folder.getCollectionDir(source)
  const to = folder.getCollectionDir(target)
  if (!(await folder.isMissing(to))) throw new Error(`Collection directory already exists for ${target}`)

  const before = record.readState()
  const promoted = { ...renamed, localArtifacts: rewriteArtifactPaths(renamed.localArtifacts, from, to) }
  // Must be found out before the move, because the rollback needs to know whether there was a
  // folder to move back.
  const hasFolder = !(await folder.isMissing(from))
  const move = (origin: string, destination: string) =>
    folder.withAccess(() => moveFolder(origin, destination, disks))
  if (hasFolder) await move(from, to)
  try {
    // Builds copies without the old id, so that `before` stays intact for the rollback. For
    // example, promoting `a` to `c` turns the keys `a, b` into `b, c`.
    const { [source]: _collection, ...collections } = before.collections
    const { [source]: _syncs, ...tvSync } = before.tvSync
    const syncs = ownPropertyOrNull(before.tvSync, source)
    const isWritten = await record.writeState({
      ...before,
      collections: { ...collections, [target]: promoted },
      tvSync: syncs ? { ...tvSync, [target]: syncs } : tvSync,
    })
    // `writeState` can report a failed save as false, which only reaches the rollback as an error.
    if (!isWritten) throw new Error('Could not persist promoted collection state')
    await manifests.writeManifestFromState(promoted)
    collectionMoved?.(source, target)
    return promoted
  } catch (error) {
    try {
      // The folder goes back first, because writing the manifest can create the old folder, and
      // the move would then find its destination taken.
      if (hasFolder) await move(to, from)
      await manifests.syncManifestWithState(state)
    } catch (failure) {
      // Only logged, so that the record is still restored and the caller gets the error that
      // stopped the promotion.
      console.error('Failed to roll back collection promotion:', failure)
    }
    await record.writeState(before)
    throw error
  }
}
