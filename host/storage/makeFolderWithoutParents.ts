import { mkdir } from 'node:fs/promises'

/**
 * Creates a folder, but not its parents. If a parent folder is missing, its drive is probably disconnected. A new
 * parent folder would be on another disk, and the files in it would seem to be lost once the drive is connected again.
 */
export async function makeFolderWithoutParents(path: string): Promise<void> {
  try {
    await mkdir(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
  }
}
