/*
 * Reads a folder within a single scoped access: names are filtered by extension, the remaining
 * files are examined in parallel, and the results are sorted and converted. Failures at each of
 * these steps end in the same `catch`.
 */
import { readdir, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { FolderImage } from '../../shared/bridge/library'
import type { FileSystemService } from './fileSystemService'

const PICTURES = ['.jpg', '.jpeg', '.png', '.gif', '.webp', '.bmp']

/**
 * The pictures in a folder, without its subfolders, newest first. Empty if the folder or any of the pictures can't be
 * read.
 */
export async function getImagesInFolderOrEmptyList(
  files: Pick<FileSystemService, 'withScopedAccess'>,
  folder: string,
): Promise<FolderImage[]> {
  try {
    // Without `await`, a rejection would leave the function past the `catch`.
    return await files.withScopedAccess(folder, async () => {
      const names = (await readdir(folder)).filter((name) => PICTURES.includes(extname(name).toLowerCase()))
      const found = await Promise.all(
        names.map(async (name) => ({ name, path: join(folder, name), file: await stat(join(folder, name)) })),
      )
      // A folder can be named "a.jpg" too, so the extension isn't enough.
      return found
        .filter(({ file }) => file.isFile())
        .sort((one, other) => other.file.mtimeMs - one.file.mtimeMs)
        .map(({ name, path, file }) => ({
          id: path,
          name,
          path,
          createdAt: file.birthtime.toISOString(),
          modifiedAt: file.mtime.toISOString(),
          size: file.size,
        }))
    })
  } catch (error) {
    console.error('Error reading images from folder:', error)
    return []
  }
}
