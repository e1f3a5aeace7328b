import { randomBytes } from 'node:crypto'
import { copyFile, mkdir, readdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, extname, join, resolve } from 'node:path'
import { isPathInside } from '../storage/isPathInside'

/**
 * Keeps a folder of thumbnails for each scene or recent send. No method throws, because a missing thumbnail does no
 * harm: those that return a path return null instead.
 */
export class ThumbnailFolders {
  private readonly root: string

  constructor(root: string) {
    this.root = resolve(root)
  }

  private folderOf(id: string): string {
    return join(this.root, id)
  }

  /** Saves a thumbnail from a data URI and returns its path. */
  async write(id: string, index: number, dataUri: string): Promise<string | null> {
    const [, base64] = dataUri.split(',', 2)
    if (!base64) return null
    return this.createFile(id, this.newFileName(index), (file) =>
      writeFile(file, Buffer.from(base64, 'base64')),
    )
  }

  copy(id: string, index: number, source: string, type = extname(source)): Promise<string | null> {
    return this.createFile(id, this.newFileName(index, type), (file) => copyFile(source, file))
  }

  /**
   * Moves a thumbnail into the folder of the recent send `id`. If the file is on another disk, it can't be renamed, so
   * it is copied and `source` is deleted.
   */
  move(id: string, name: string, source: string): Promise<string | null> {
    return this.createFile(id, name, async (file) => {
      await rename(source, file).catch(async () => {
        await copyFile(source, file)
        await rm(source, { force: true })
      })
    })
  }

  /**
   * Returns a thumbnail's path in the folder of the scene `id`. If the thumbnail is in another scene's folder, it is
   * copied first. Null if `thumb` isn't a saved thumbnail.
   */
  async copyIfElsewhere(id: string, index: number, thumb: string): Promise<string | null> {
    const file = resolve(thumb)
    if (!isPathInside(this.root, file) || !(await isFile(file))) return null
    return dirname(file) === this.folderOf(id) ? file : this.copy(id, index, file)
  }

  async removeAllExcept(id: string, kept: readonly (string | null)[]): Promise<void> {
    const folder = this.folderOf(id)
    const names = await readdir(folder).catch(() => [])
    const files = names.map((name) => join(folder, name)).filter((file) => !kept.includes(file))
    await this.deleteFiles(files)
  }

  async deleteFiles(files: readonly (string | null)[]): Promise<void> {
    await Promise.all(files.map((file) => file && rm(file, { force: true }).catch(() => {})))
  }

  /** Deletes a folder of thumbnails. The id is checked first, because an id like ".." would lead to another folder. */
  async removeFolder(id: string): Promise<void> {
    if (/^[\da-f-]+$/i.test(id)) {
      await rm(this.folderOf(id), { recursive: true, force: true }).catch(() => {})
    }
  }

  private newFileName(index: number, type = '.jpg'): string {
    return `${index}-${randomBytes(6).toString('hex')}${type || '.jpg'}`
  }

  private async createFile(id: string, name: string, write: (file: string) => Promise<unknown>) {
    const file = join(this.folderOf(id), name)
    try {
      await mkdir(dirname(file), { recursive: true })
      await write(file)
      return file
    } catch {
      await this.deleteFiles([file])
      return null
    }
  }
}

const isFile = (path: string) =>
  stat(path).then(
    (found) => found.isFile(),
    () => false,
  )
