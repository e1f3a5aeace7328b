import { mkdir } from 'node:fs/promises'

/**
 * Creates a folder, but not its parents. If these are missing, their drive is probably disconnected, and new folders
 * would be created on another disk. Files in them would seem to be lost once the drive is connected again.
 */
export async function makeFolder(path: string): Promise<void> {
  try {
    await mkdir(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
  }
}
