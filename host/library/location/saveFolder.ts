import { mkdtemp, rmdir } from 'node:fs/promises'
import { dirname, join, normalize, resolve } from 'node:path'
import { FOLDER_UNUSABLE_MESSAGE } from '../../../shared/bridge/library'
import { codedError } from '../../../shared/errorCodes'
import type { FileSystemService } from '../../storage/fileSystemService'
import { pathExists } from '../../storage/pathExists'
import { collectionsFolder, listCollectionIds } from './libraryFolder'
import { MANIFEST_FILE_NAME } from '../records/manifests'

export type ScopedAccess = Pick<FileSystemService, 'withScopedAccess'>

export const isSameFolder = (one: string | null, other: string | null): boolean =>
  one === null || other === null ? one === other : resolve(one) === resolve(other)

/**
 * Returns the save folder that the user means. If they have chosen a library's own folder "Collections", this is the
 * folder that contains it.
 */
export async function correctChosenSaveFolder(files: ScopedAccess, chosenFolder: string): Promise<string> {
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
export async function assertUsableSaveFolder(files: ScopedAccess, saveFolder: string): Promise<void> {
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
