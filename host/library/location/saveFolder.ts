import { mkdtemp, rmdir } from 'node:fs/promises'
import { dirname, join, normalize } from 'node:path'
import {
  FOLDER_UNUSABLE_MESSAGE,
  LIBRARY_AWAY_MESSAGE,
  type FolderInspection,
} from '../../../shared/bridge/library'
import { codedError } from '../../../shared/errorCodes'
import { messageOf } from '../../../shared/messageOf'
import type { FileSystemService } from '../../storage/fileSystemService'
import { pathExists } from '../../storage/pathExists'
import { collectionsFolder, listCollectionIds, listFolder } from './libraryFolder'
import { moveOrCopyFolder, deleteCopiedFolder } from './moveFolder'
import { MANIFEST_FILE_NAME } from '../manifests'
import type { Disks } from './moveFolder'

type Access = Pick<FileSystemService, 'withScopedAccess'>

/**
 * Returns the save folder that the user means. If they have chosen a library's own folder "Collections", this is the
 * folder that contains it.
 */
export async function saveFolderFor(files: Access, chosenFolder: string): Promise<string> {
  const around = dirname(chosenFolder)
  if (collectionsFolder(around) !== normalize(chosenFolder)) return chosenFolder
  const isLibrary = await files
    .withScopedAccess(chosenFolder, async () => {
      const ids = await listCollectionIds(chosenFolder)
      const manifests = await Promise.all(
        ids.map((id) => pathExists(join(chosenFolder, id, MANIFEST_FILE_NAME))),
      )
      return manifests.includes(true)
    })
    .catch(() => false)
  return isLibrary ? around : chosenFolder
}

/** Throws if nothing can be saved in the folder, for example on a drive that can only be read. */
export async function assertUsableSaveFolder(files: Access, saveFolder: string): Promise<void> {
  try {
    await files.withScopedAccess(saveFolder, async () => {
      const library = collectionsFolder(saveFolder)
      const place = (await pathExists(library)) ? library : saveFolder
      await rmdir(await mkdtemp(join(place, '.orvella-')))
    })
  } catch (cause) {
    throw Object.assign(codedError('FOLDER_UNUSABLE', FOLDER_UNUSABLE_MESSAGE), { cause })
  }
}

export async function inspectLibraryFolder(files: Access, chosenFolder: unknown): Promise<FolderInspection> {
  const nothing = { exists: false, hasLibrary: false, collectionCount: 0 }
  if (typeof chosenFolder !== 'string' || !chosenFolder.trim()) return nothing
  const saveFolder = await saveFolderFor(files, chosenFolder)
  const root = collectionsFolder(saveFolder)
  try {
    return await files.withScopedAccess(saveFolder, async () => {
      if (!(await pathExists(root))) return nothing
      const { length } = await listCollectionIds(root)
      return { exists: true, hasLibrary: length > 0, collectionCount: length }
    })
  } catch (error) {
    console.warn(`Failed to inspect ${saveFolder}: ${messageOf(error)}`)
    return { ...nothing, error: messageOf(error) }
  }
}

/** A library that was moved or copied to its new place. The move can still be undone. */
export interface MovedLibrary {
  /** True if the library was copied, so that the original still exists. */
  isCopy: boolean
  undo(): Promise<void>
}

/** Moves the library to another save folder, or copies it if that folder is on another disk. */
export function moveCollectionLibraryRoot(
  files: Access,
  disks: Disks,
  previous: string,
  next: string,
): Promise<MovedLibrary> {
  const from = collectionsFolder(previous)
  const to = collectionsFolder(next)
  const withAccess = <T>(operation: () => Promise<T>) => files.withScopedAccess([previous, next], operation)
  return withAccess(async () => {
    if (!(await pathExists(from))) throw codedError('LIBRARY_AWAY', LIBRARY_AWAY_MESSAGE)
    if ((await listFolder(to)).length > 0)
      throw new Error('The new save folder already has a Collections library.')
    const isCopy = (await moveOrCopyFolder(from, to, disks)) === 'copied'
    return {
      isCopy,
      undo: () => withAccess(() => (isCopy ? deleteCopiedFolder(to, disks) : disks.rename(to, from))),
    }
  })
}
