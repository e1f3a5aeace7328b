import { mkdir } from 'node:fs/promises'

/**
 * Creates a folder, but not its parents. If the parents are missing, their drive is probably disconnected. Files that
 * were saved in its place would seem to be lost once the drive is connected again.
 */
export async function makeFolder(path: string): Promise<void> {
  try {
    await mkdir(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
  }
}
