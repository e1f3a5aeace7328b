import type { FolderInspection } from '../../shared/bridge/library'
import { messageOf } from '../../shared/messageOf'
import type { FileSystemService } from '../storage/fileSystemService'
import { pathExists } from '../storage/pathExists'
import { collectionsFolder, listCollections, listFolder } from './libraryFolder'
import { moveOrCopyFolder, deleteSpareFolder } from './moveFolder'
import type { Disks } from './moveFolder'

type Access = Pick<FileSystemService, 'withScopedAccess'>

/** Whether a save folder already contains a library. */
export async function inspectLibraryFolder(files: Access, saveFolder: unknown): Promise<FolderInspection> {
  const nothing = { exists: false, hasLibrary: false, collectionCount: 0 }
  if (typeof saveFolder !== 'string' || !saveFolder.trim()) return nothing
  const root = collectionsFolder(saveFolder)
  try {
    return await files.withScopedAccess(saveFolder, async () => {
      if (!(await pathExists(root))) return nothing
      const { length } = await listCollections(root)
      return { exists: true, hasLibrary: length > 0, collectionCount: length }
    })
  } catch (error) {
    console.warn(`Failed to inspect ${saveFolder}: ${messageOf(error)}`)
    return { ...nothing, error: messageOf(error) }
  }
}

/** A library that was moved or copied to its new place. The move can still be undone. */
export interface MovedLibrary {
  /** True if the library was copied, so the old one still exists. */
  isCopy: boolean
  undo(): Promise<void>
}

/** Moves the library to another save folder. Returns null if there was no library to move. */
export function moveCollectionLibraryRoot(
  files: Access,
  disks: Disks,
  previous: string,
  next: string,
): Promise<MovedLibrary | null> {
  const from = collectionsFolder(previous)
  const to = collectionsFolder(next)
  const withAccess = <T>(operation: () => Promise<T>) => files.withScopedAccess([previous, next], operation)
  return withAccess(async () => {
    if (!(await pathExists(from))) return null
    if ((await listFolder(to)).length > 0)
      throw new Error('The new save folder already has a Collections library.')
    const isCopy = (await moveOrCopyFolder(from, to, disks)) === 'copied'
    return {
      isCopy,
      undo: () => withAccess(() => (isCopy ? deleteSpareFolder(to, disks) : disks.rename(to, from))),
    }
  })
}
