import { basename, dirname } from 'node:path'
import type { CollectionState, LocalArtifact } from '../../../shared/bridge/library'
import type { CollectionStates } from './collectionStates'
import type { LibraryFolder } from '../location/libraryFolder'

/**
 * Finds the files that a collection lists, but that its folder no longer contains. Throws if the folder can't be read,
 * because its files may all be there.
 *
 * `earlierNames` are the folder's file names from before the collection was read. They may lack new files, so the
 * folder is read again, but only if a file seems to be missing.
 */
export async function findFilesMissingInCollectionFolder(
  folder: LibraryFolder,
  { collectionId, localArtifacts }: CollectionState,
  earlierNames?: readonly string[],
): Promise<LocalArtifact[]> {
  if (localArtifacts.length === 0) return []
  const artifactsDir = folder.getArtifactsDir(collectionId)
  const findMissingFrom = (list: readonly string[]) => {
    const names = new Set(list)
    return localArtifacts.filter(
      ({ localPath }) => !names.has(basename(localPath)) && dirname(localPath) === artifactsDir,
    )
  }
  if (earlierNames && findMissingFrom(earlierNames).length === 0) return []
  return findMissingFrom(await folder.listArtifactFileNames(collectionId))
}

/**
 * Returns all files of a collection, and under `missing` those that no longer exist. Unlike
 * `findFilesMissingInCollectionFolder`, this also checks files outside the collection's folder. Throws if the library's
 * drive is disconnected, because all files would seem to be missing.
 */
export async function listArtifactsAndMissingFiles(
  { folder, collections }: { folder: LibraryFolder; collections: CollectionStates },
  collectionId: string,
): Promise<{ artifacts: LocalArtifact[]; missing: LocalArtifact[] }> {
  const state = await collections.getCollectionState(collectionId)
  await collections.requireLibraryIfNeededBy(state)
  const { localArtifacts: artifacts } = state
  const exist = await folder.withAccess(() =>
    Promise.all(artifacts.map(({ localPath }) => folder.exists(localPath))),
  )
  return { artifacts, missing: artifacts.filter((_artifact, i) => !exist[i]) }
}
