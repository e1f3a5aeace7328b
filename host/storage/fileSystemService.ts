import { randomBytes, randomInt } from 'node:crypto'
import { constants } from 'node:fs'
import {
  copyFile,
  lstat,
  mkdir,
  open,
  readdir,
  readFile,
  realpath,
  rm,
  unlink,
  writeFile,
} from 'node:fs/promises'
import { extname, join, parse, resolve, sep } from 'node:path'
import type { OpenDialogOptions } from '../../platform/desktop'
import { FolderGrants } from './folderGrants'
import { isPathInside } from './isPathInside'
import { importableImageExtensions } from '../../shared/importableImages'

const TEMP_PREFIX = 'orvella-copy'
const DAY = 24 * 60 * 60 * 1000
const IMAGES = { name: 'Images', extensions: importableImageExtensions }
const SAVED_IMAGES = { name: 'Images', extensions: ['jpg', 'jpeg', 'png'] }
const MIME_TYPES: Record<string, string> = { '.png': 'image/png', '.gif': 'image/gif', '.webp': 'image/webp' }

/** Shows file dialogs, and copies and deletes pictures. Uses folder grants where they are needed. */
export class FileSystemService extends FolderGrants {
  /**
   * Copies a picture into `saveFolder`, by default the folder "Orvella" in Downloads, and returns the copy's path. If
   * the folder has another picture with the same name, a number is added to the name of the copy.
   */
  async copyPictureToFolder(imagePath: string, saveFolder?: string | null): Promise<string> {
    try {
      const wanted = saveFolder || join(this.desktop.paths.downloads, 'Orvella')
      const folder = await this.ensureFolderAccess(wanted)
      return await this.withScopedAccess([imagePath, folder], async () => {
        await mkdir(folder, { recursive: true })
        return copyUnderFreeName(resolve(imagePath), folder)
      })
    } catch (error) {
      console.error('[Files] Could not save the picture:', error)
      throw error
    }
  }

  /** Lets the user choose where to save a picture. Returns the path, or null if they cancel. Saves nothing. */
  async showSaveDialog(suggestedPath?: string): Promise<string | null> {
    const { canceled, path, grant } = await this.desktop.showSaveDialog({
      defaultPath: suggestedPath,
      filters: [SAVED_IMAGES],
    })
    if (canceled || !path) return null
    await this.saveSecurityScopedBookmark(path, grant)
    return path
  }

  async readAsDataURL(filePath: string): Promise<string> {
    try {
      const content = await this.withScopedAccess(filePath, () => readFile(filePath))
      const type = MIME_TYPES[extname(filePath).toLowerCase()] ?? 'image/jpeg'
      return `data:${type};base64,${content.toString('base64')}`
    } catch (error) {
      console.error('[Files] Could not read the file:', error)
      throw error
    }
  }

  async selectImage(): Promise<string | null> {
    const chosen = await this.choosePathsAndSaveGrants({
      kind: 'file',
      title: 'Select Image',
      buttonLabel: 'Select',
      filters: [IMAGES],
    })
    return chosen?.[0] ?? null
  }

  selectImages(): Promise<string[] | null> {
    return this.choosePathsAndSaveGrants({
      kind: 'file',
      multiple: true,
      title: 'Select Images',
      buttonLabel: 'Select',
      filters: [IMAGES],
    })
  }

  async selectSaveFolder(): Promise<string | null> {
    const chosen = await this.choosePathsAndSaveGrants({
      kind: 'folder',
      createFolder: true,
      title: 'Select Save Folder',
      buttonLabel: 'Select Folder',
    })
    return chosen?.[0] ?? null
  }

  async copyToTemp(filePath: string): Promise<string> {
    const copy = this.tempPath(randomBytes(4).toString('hex'), extname(filePath))
    await this.withScopedAccess(filePath, () => copyFile(filePath, copy))
    return copy
  }

  /**
   * Returns the path of a dropped file, or an empty string if the page must send the file's content instead. Files that
   * are dragged from a mail or an archive are in a temporary folder, and will soon be deleted. Others are in a folder
   * that macOS doesn't let Orvella read, but the browser may read each file that was dropped on it.
   */
  async pathOrEmptyIfContentIsNeeded(path: string | null | undefined): Promise<string> {
    if (!path) return ''
    const opened = await open(path).catch(() => null)
    if (!opened) return ''
    await opened.close()
    const { temp, systemTemp } = this.desktop.paths
    const [file, ...folders] = await Promise.all([path, temp, systemTemp].map((one) => realpath(one)))
    return folders.some((folder) => isPathInside(folder, file)) ? '' : path
  }

  /** Saves the content of a dropped file that has no permanent path. Returns the path of the new temporary file. */
  async writeTempFromBytes(name: string, bytes: Uint8Array | null | undefined): Promise<string> {
    if (!bytes?.byteLength) throw new Error('No image data provided')
    const random = randomInt(36 ** 6)
      .toString(36)
      .padStart(6, '0')
    const file = this.tempPath(random, extname(name ?? '').toLowerCase() || '.img')
    try {
      await writeFile(file, bytes)
    } catch (error) {
      // The disk may be full, so the incomplete copy is deleted.
      await rm(file, { force: true }).catch(() => {})
      throw error
    }
    return file
  }

  /** Deletes a file, but only inside the temp folder. */
  async deleteTemp(path: unknown): Promise<boolean> {
    if (typeof path !== 'string' || !path) return false
    const file = resolve(path)
    if (!file.startsWith(resolve(this.desktop.paths.temp) + sep)) return false
    return unlink(file).then(
      () => true,
      () => false,
    )
  }

  /**
   * Deletes everything in Orvella's temporary folder that is older than a day. Such files are left over from
   * interrupted work, such as an import whose window was closed. Calls `findPhotosInUse` only if there are such files,
   * and keeps those for which its result returns true.
   */
  async deleteOldTempFiles(findPhotosInUse: () => Promise<(path: string) => boolean>): Promise<void> {
    const { temp } = this.desktop.paths
    const names = await readdir(temp).catch(() => [])
    const paths = names.map((name) => join(temp, name))
    // Uses `ctimeMs`, because a copy has the same `mtimeMs` as its original on some systems.
    const isOld = async (path: string) => this.now() - (await lstat(path)).ctimeMs > DAY
    const areOld = await Promise.all(paths.map((path) => isOld(path).catch(() => false)))
    const old = paths.filter((_, index) => areOld[index])
    if (old.length === 0) return
    const isInUse = await findPhotosInUse()
    await Promise.all(
      old.filter((path) => !isInUse(path)).map((path) => rm(path, { recursive: true })),
    ).catch((error: unknown) => console.warn('[Files] Could not delete old temporary pictures:', error))
  }

  private async choosePathsAndSaveGrants(options: OpenDialogOptions): Promise<string[] | null> {
    const { canceled, paths, grants } = await this.desktop.showOpenDialog({ ...options, wantGrants: true })
    if (canceled || paths.length === 0) return null
    await this.registerDialogBookmarks(paths, grants)
    return paths
  }

  private tempPath(random: string, extension: string): string {
    return join(this.desktop.paths.temp, `${TEMP_PREFIX}-${this.now()}-${random}${extension}`)
  }
}

async function copyUnderFreeName(source: string, folder: string): Promise<string> {
  const { name, ext } = parse(source)
  for (let copy = 1; ; copy++) {
    const destination = join(folder, copy === 1 ? `${name}${ext}` : `${name} (${copy})${ext}`)
    if (destination === source) return destination
    try {
      await copyFile(source, destination, constants.COPYFILE_EXCL)
      return destination
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
      const [ours, theirs] = await Promise.all([readFile(source), readFile(destination)])
      if (ours.equals(theirs)) return destination
    }
  }
}
