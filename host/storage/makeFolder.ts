import { mkdir } from 'node:fs/promises'

/**
 * Creates a folder, but not its parents. If those are missing, their drive was probably disconnected, and files saved in
 * its place would be missing when it is back.
 */
export async function makeFolder(path: string): Promise<void> {
  try {
    await mkdir(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
  }
}
