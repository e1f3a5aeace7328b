import { mkdtemp, rmdir } from 'node:fs/promises'
import { dirname, join, normalize, resolve } from 'node:path'
import { FOLDER_UNUSABLE_MESSAGE, type FolderInspection } from '../../../shared/bridge/library'
import { codedError } from '../../../shared/errorCodes'
import { messageOf } from '../../../shared/messageOf'
import type { FileSystemService } from '../../storage/fileSystemService'
import { pathExists } from '../../storage/pathExists'
import { collectionsFolder, listCollectionIds } from './libraryFolder'
import { MANIFEST_FILE_NAME } from '../manifests'

type Access = Pick<FileSystemService, 'withScopedAccess'>

export const isSameFolder = (one: string | null, other: string | null): boolean =>
  one === null || other === null ? one === other : resolve(one) === resolve(other)

/**
 * Returns the save folder that the user means. If they have chosen a library's own folder "Collections", this is the
 * folder that contains it.
 */
export async function correctChosenSaveFolder(files: Access, chosenFolder: string): Promise<string> {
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

/**
 * Says whether the folder that the user is choosing already contains a library, and how many collections it has. `exists`
 * is about the library, not about the chosen folder.
 */
export async function inspectLibraryFolder(files: Access, chosenFolder: unknown): Promise<FolderInspection> {
  const nothing = { exists: false, hasLibrary: false, collectionCount: 0 }
  if (typeof chosenFolder !== 'string' || !chosenFolder.trim()) return nothing
  const saveFolder = await correctChosenSaveFolder(files, chosenFolder)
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
