import type { FolderInspection } from '../../../shared/bridge/library'
import { messageOf } from '../../../shared/messageOf'
import { pathExists } from '../../storage/pathExists'
import { collectionsFolder, listCollectionIds } from './libraryFolder'
import { correctChosenSaveFolder, type ScopedAccess } from './saveFolder'

/**
 * Says whether the folder that the user is choosing already contains a library, and how many collections it has.
 * `exists` is about the library, not about the chosen folder.
 */
export async function inspectLibraryFolder(
  files: ScopedAccess,
  chosenFolder: unknown,
): Promise<FolderInspection> {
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
