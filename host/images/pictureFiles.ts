import { randomBytes } from 'node:crypto'
import { rm, unlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Sharp } from 'sharp'
import type { FileSystemService } from '../storage/fileSystemService'
import { makeFolderWithoutParents } from '../storage/makeFolderWithoutParents'

export type FolderAccess = Pick<FileSystemService, 'ensureFolderAccess' | 'withScopedAccess'>

/** The access of a process that may use all files without asking the user. */
export const everywhere: FolderAccess = {
  ensureFolderAccess: (path) => Promise.resolve(path),
  withScopedAccess: async (_paths, operation) => operation(),
}

export interface SavePath {
  saveDir: string
  outputPath: string
}

/** Saves finished pictures and deletes the files from which they were made. */
export class PictureFiles {
  constructor(
    private readonly access: FolderAccess,
    private readonly tempFolder = tmpdir(),
    private readonly write = writePicture,
  ) {}

  /**
   * Chooses a new file name in `saveFolder`, or in the temp folder if `saveFolder` is null. May ask the user for access
   * to the folder.
   */
  async resolveSavePath(fileNamePrefix: string, saveFolder: string | null = null): Promise<SavePath> {
    const saveDir = await this.access.ensureFolderAccess(saveFolder || this.tempFolder)
    const name = `${fileNamePrefix}-${Date.now()}-${randomBytes(3).toString('hex')}.jpg`
    return { saveDir, outputPath: join(saveDir, name) }
  }

  withAccess<T>(paths: string | string[], operation: () => Promise<T>): Promise<T> {
    return this.access.withScopedAccess(paths, operation)
  }

  /** Saves a picture. If that fails, for example because the disk is full, the incomplete file is deleted. */
  async save({ saveDir, outputPath }: SavePath, picture: Sharp | Uint8Array): Promise<void> {
    await makeFolderWithoutParents(saveDir)
    try {
      await this.write(outputPath, picture)
    } catch (error) {
      await rm(outputPath, { force: true }).catch(() => {})
      throw error
    }
  }

  /** Deletes a source file. If that fails, the error is only logged. */
  async deleteSourceFile(path: string, warning: string): Promise<void> {
    await unlink(path).catch((error: unknown) => console.warn(warning, error))
  }
}

/** Writes the bytes of a finished file, or encodes a picture directly into the file. */
async function writePicture(path: string, picture: Sharp | Uint8Array): Promise<void> {
  if (picture instanceof Uint8Array) await writeFile(path, picture)
  else await picture.toFile(path)
}
