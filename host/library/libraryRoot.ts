import { rm } from 'node:fs/promises'
import type { FolderInspection } from '../../shared/bridge/library'
import { messageOf } from '../../shared/messageOf'
import type { FileSystemService } from '../storage/fileSystemService'
import { pathExists } from '../storage/pathExists'
import { collectionsFolder, listCollections, listFolder } from './libraryFolder'
import { bringFolder, deleteOriginal } from './moveFolder'
import type { Disks } from './moveFolder'

type Access = Pick<FileSystemService, 'withScopedAccess'>

/** Whether a save folder holds a library already. */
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

/** A library at its new place, while there is still a way back. */
export interface MovedLibrary {
  undo(): Promise<void>
  /** Deletes the old library where the new one is a copy of it. */
  finish(): Promise<void>
}

/** Null where there was nothing to move. */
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
    const way = await bringFolder(from, to, disks)
    return {
      undo: () => withAccess(() => (way === 'moved' ? disks.rename(to, from) : rm(to, { recursive: true }))),
      finish: () => withAccess(async () => (way === 'copied' ? deleteOriginal(from, disks) : undefined)),
    }
  })
}
