import { randomBytes } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { FileSystemService } from '../storage/fileSystemService'
import { makeFolderWithoutParents } from '../storage/makeFolderWithoutParents'

type FolderAccess = Pick<FileSystemService, 'ensureFolderAccess' | 'withScopedAccess'>

/** The access of a process that may use all files without asking the user. */
export const unrestrictedAccess: FolderAccess = {
  ensureFolderAccess: (path) => Promise.resolve(path),
  withScopedAccess: async (_paths, operation) => operation(),
}

interface NewFile {
  namePrefix: string
  /** The folder for the new file. If it is null, the file is saved in the temp folder. */
  saveFolder: string | null
  /** The files from which the new one is made. They are deleted when the new file is complete. */
  sourcesToDelete?: { paths: readonly string[]; deletionWarning: string }
}

/** Chooses the paths of new pictures, and deletes the files from which they were made. */
export class PictureFiles {
  constructor(
    private readonly access: FolderAccess,
    private readonly tempFolder = tmpdir(),
  ) {}

  /**
   * Calls `write` with the path of a new file, and returns this path. The path ends with ".jpg", also for pictures in
   * other formats. May ask the user for access to the folder. If `write` fails, for example because the disk is full,
   * the incomplete file is deleted and the sources stay.
   */
  async create(
    { namePrefix, saveFolder, sourcesToDelete }: NewFile,
    write: (path: string) => Promise<void>,
  ): Promise<string> {
    const folder = await this.access.ensureFolderAccess(saveFolder || this.tempFolder)
    const path = join(folder, `${namePrefix}-${Date.now()}-${randomBytes(3).toString('hex')}.jpg`)
    await this.withAccess([...(sourcesToDelete?.paths ?? []), folder], async () => {
      await makeFolderWithoutParents(folder)
      try {
        await write(path)
      } catch (error) {
        await rm(path, { force: true }).catch(() => {})
        throw error
      }
      for (const source of sourcesToDelete?.paths ?? []) {
        // With `force`, a file that is gone already causes no error.
        await rm(source, { force: true }).catch((error: unknown) =>
          console.warn(sourcesToDelete?.deletionWarning, error),
        )
      }
    })
    return path
  }

  withAccess<T>(paths: string | string[], operation: () => Promise<T>): Promise<T> {
    return this.access.withScopedAccess(paths, operation)
  }
}
