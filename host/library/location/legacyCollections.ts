import { rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { CollectionState } from '../../../shared/bridge/library'
import { messageOf } from '../../../shared/messageOf'
import { isPathInside } from '../../storage/isPathInside'
import { rewriteArtifactPaths } from '../records/artifactPaths'
import { needsCollectionFolder, normalizeCollectionState } from '../records/collectionRecords'
import { listCollectionIds } from './libraryFolder'
import type { LibraryMoveContext } from './libraryMove'
import { moveFolder } from './moveFolder'

/**
 * Moves the collections that were made before the user chose a save folder into this folder. Call this only inside
 * `LibraryRecord.runExclusive`.
 */
export async function migrateLegacyCollections(context: LibraryMoveContext): Promise<void> {
  const { folder, record } = context
  const legacyDir = folder.getLegacyBaseDir()
  const migrated: Record<string, CollectionState> = {}
  for (const id of await listCollectionIds(legacyDir)) {
    try {
      // If the library already has a folder for this collection, both folders stay, and the collection lists the
      // pictures of both.
      if (await folder.isMissing(folder.getCollectionDir(id)))
        migrated[id] = await moveCollectionIntoLibrary(context, id)
      else await addOldPicturesToManifest(context, id)
    } catch (error) {
      console.warn(`[Library] Could not bring ${id} into the library:`, messageOf(error))
    }
  }
  const state = record.readState()
  if (Object.keys(migrated).length > 0) {
    await record.writeStateOrThrow({ ...state, collections: { ...state.collections, ...migrated } })
  }
  // Deletes the old folder if it is empty. Otherwise `rmdir` fails, and the folder stays.
  await rmdir(legacyDir).catch(() => {})
}

/**
 * Adds the pictures in a collection's old folder to its manifest in the library. Otherwise, the collection would lose
 * them, because the manifest replaces this computer's stored list of pictures.
 */
async function addOldPicturesToManifest(
  { folder, record, collections }: LibraryMoveContext,
  id: string,
): Promise<void> {
  const legacyDir = join(folder.getLegacyBaseDir(), id)
  const waiting = normalizeCollectionState(
    structuredClone(record.readCollection(id)),
    id,
  ).localArtifacts.filter(({ localPath }) => isPathInside(legacyDir, localPath))
  await collections.setCollectionStateInsideLock(id, ({ localArtifacts }) => {
    const listed = new Set(localArtifacts.map(({ assetId }) => assetId))
    const unlisted = waiting.filter(({ assetId }) => !listed.has(assetId))
    return unlisted.length > 0 ? { localArtifacts: [...localArtifacts, ...unlisted] } : null
  })
}

async function moveCollectionIntoLibrary(context: LibraryMoveContext, id: string): Promise<CollectionState> {
  const { folder, record, manifests, disks, isoNow } = context
  const from = join(folder.getLegacyBaseDir(), id)
  const to = folder.getCollectionDir(id)
  const stored = normalizeCollectionState(structuredClone(record.readCollection(id)), id)
  const state = {
    ...stored,
    localArtifacts: rewriteArtifactPaths(stored.localArtifacts, from, to),
    updatedAt: isoNow(),
  }
  // Writes the manifest before the move, so that the pictures are never in the library without a manifest.
  if (needsCollectionFolder(state)) await manifests.writeInto(from, state)
  await folder.withAccess(() => moveFolder(from, to, disks))
  return state
}
