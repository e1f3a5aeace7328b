import { mkdir } from 'node:fs/promises'

/**
 * Not with its parents: where a drive has just gone, whatever was made in its place would be lost when it comes back.
 */
export async function makeFolder(path: string): Promise<void> {
  try {
    await mkdir(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
  }
}
