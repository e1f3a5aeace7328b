import { randomBytes, randomInt } from 'node:crypto'
import { constants } from 'node:fs'
import {
  access,
  copyFile,
  lstat,
  mkdir,
  readdir,
  readFile,
  realpath,
  rm,
  unlink,
  writeFile,
} from 'node:fs/promises'
import { basename, extname, join, parse, resolve, sep } from 'node:path'
import type { Desktop, OpenDialogOptions } from '../../platform/desktop'
import { codedError } from '../../shared/errorCodes'
import type { AtomicStorageService } from './atomicStorageService'
import { isPathInside } from './isPathInside'

const GRANTS_KEY = 'masSecurityScopedBookmarks'
const TEMP_PREFIX = 'orvella-copy'
const DAY = 24 * 60 * 60 * 1000
const IMAGES = { name: 'Images', extensions: ['jpg', 'jpeg', 'png', 'webp', 'heic', 'heif', 'tiff', 'tif'] }
const SAVED_IMAGES = { name: 'Images', extensions: ['jpg', 'jpeg', 'png'] }
const MIME_TYPES: Record<string, string> = { '.png': 'image/png', '.gif': 'image/gif', '.webp': 'image/webp' }

/**
 * The permission to use a file or folder. macOS gives it when the user chooses the file or folder, and it stays valid
 * after a restart.
 */
export interface FolderGrant {
  bookmark: string
  updatedAt: string
}

export interface CoveringGrant {
  /** The path for which the grant was given: the requested path itself or a folder that contains it. */
  key: string
  bookmark: string | null
}

type Paths = string | null | undefined | readonly (string | null | undefined)[]

/**
 * Handles file dialogs, temporary copies and folder grants. The Mac App Store build needs a grant for each path outside
 * its own folders. All other builds use files without grants.
 */
export class FileSystemService {
  constructor(
    private readonly desktop: Desktop,
    private readonly storage: AtomicStorageService,
    private readonly now: () => number = Date.now,
  ) {}

  isMasBuild(): boolean {
    return this.desktop.buildKind === 'mac-app-store'
  }

  isSubPath(parent: string, target: string): boolean {
    return isPathInside(resolve(parent), resolve(target))
  }

  getSandboxSafeRoots(): string[] {
    return [resolve(this.desktop.paths.temp), resolve(this.desktop.paths.userData)]
  }

  isSandboxSafePath(path: string): boolean {
    return this.getSandboxSafeRoots().some((root) => this.isSubPath(root, path))
  }

  async saveSecurityScopedBookmark(path: string, bookmark: string | null | undefined): Promise<void> {
    if (!this.isMasBuild() || !path || !bookmark) return
    const grant: FolderGrant = { bookmark, updatedAt: new Date(this.now()).toISOString() }
    await this.storage.atomicWrite(GRANTS_KEY, { ...this.grants(), [resolve(path)]: grant })
  }

  /**
   * Returns the grant for a path, or for the nearest folder that contains it. Null if there is no grant, or if
   * this build needs none.
   */
  async getBookmarkEntry(path: string): Promise<CoveringGrant | null> {
    return this.coveringGrant(path)
  }

  async removeBookmarkByKey(key: string): Promise<void> {
    const { [key]: removed, ...others } = this.grants()
    if (this.isMasBuild() && removed) await this.storage.atomicWrite(GRANTS_KEY, others)
  }

  /** Whether the grant still allows writing into the folder. Creates the folder if it is missing. */
  async bookmarkGrantsAccess(bookmark: string | null, folder: string): Promise<boolean> {
    if (!bookmark) return false
    let stop: (() => void) | null = null
    try {
      stop = this.desktop.startAccessingGrant(bookmark)
      await mkdir(folder, { recursive: true })
      await access(folder, constants.W_OK)
      return true
    } catch {
      return false
    } finally {
      if (stop) release(stop)
    }
  }

  async registerDialogBookmarks(paths: readonly string[], bookmarks: readonly string[] = []): Promise<void> {
    for (const [i, path] of paths.entries()) await this.saveSecurityScopedBookmark(path, bookmarks[i])
  }

  /**
   * Returns the folder once Orvella may write into it. If necessary, asks the user for permission. Throws if the user
   * cancels or chooses another folder that doesn't contain `folder`.
   */
  async ensureFolderAccess(folder: string): Promise<string> {
    if (!this.isMasBuild() || !folder || this.isSandboxSafePath(folder)) return folder
    const target = resolve(folder)
    const name = nameOf(target)
    const stored = this.coveringGrant(target)
    if (stored && (await this.bookmarkGrantsAccess(stored.bookmark, target))) return target
    if (stored) {
      console.warn(`[Files] The grant for ${stored.key} no longer works`)
      await this.removeBookmarkByKey(stored.key)
    }
    const { canceled, paths, grants } = await this.desktop.showOpenDialog({
      kind: 'folder',
      defaultPath: target,
      createFolder: true,
      wantGrants: true,
      ...(stored
        ? {
            title: 'Reconnect Save Folder',
            buttonLabel: 'Reconnect',
            message: `Orvella lost permission to "${name}". Re-select it to keep saving images here.`,
          }
        : {
            title: 'Choose Save Folder',
            buttonLabel: 'Use This Folder',
            message: 'Choose where Orvella should save your images.',
          }),
    })
    const chosen = canceled ? undefined : paths[0]
    const refuse = (rest: string) =>
      codedError('FOLDER_NOT_GRANTED', `Orvella needs access to "${name}"${rest}`)
    if (!chosen) throw refuse(' to save images. Select that folder to continue.')
    if (!this.isSubPath(chosen, target)) throw refuse('. Please choose that folder to continue.')
    await this.saveSecurityScopedBookmark(chosen, grants?.[0])
    return target
  }

  isAccessError(error: unknown): boolean {
    const code = (error as NodeJS.ErrnoException | null)?.code
    return code === 'EPERM' || code === 'EACCES'
  }

  async removeBookmarksFor(paths: readonly string[]): Promise<void> {
    for (const path of paths) {
      const grant = this.coveringGrant(path)
      if (!grant) continue
      console.warn(`[Files] Forgetting the grant for ${grant.key}: access was refused`)
      await this.removeBookmarkByKey(grant.key)
    }
  }

  /**
   * Runs an operation on files that may be outside Orvella's own folders, with the grants that they need. If the system
   * denies access in spite of a grant, the grant is deleted and the error has the code LIBRARY_ACCESS_DENIED.
   */
  async withScopedAccess<T>(paths: Paths, operation: () => T | Promise<T>): Promise<T> {
    if (!this.isMasBuild()) return operation()
    const scoped: string[] = []
    const accesses = new Map<string, () => void>()
    try {
      for (const path of [paths].flat()) {
        if (typeof path !== 'string' || !path.trim() || this.isSandboxSafePath(path)) continue
        scoped.push(resolve(path))
        const grant = this.coveringGrant(path)?.bookmark
        if (!grant) throw codedError('FOLDER_NOT_GRANTED', lostAccessMessage(path))
        if (!accesses.has(grant)) accesses.set(grant, this.startAccess(grant))
      }
      return await operation()
    } catch (error) {
      if (!scoped[0] || !this.isAccessError(error)) throw error
      await this.removeBookmarksFor(scoped)
      throw codedError('LIBRARY_ACCESS_DENIED', lostAccessMessage(scoped[0]), { cause: error })
    } finally {
      for (const stop of [...accesses.values()].reverse()) release(stop)
    }
  }

  /**
   * Copies a picture into a folder, and returns the copy's path. If the folder has another picture with the same name,
   * a number is added to the name of the copy.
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
    const chosen = await this.choose({
      kind: 'file',
      title: 'Select Image',
      buttonLabel: 'Select',
      filters: [IMAGES],
    })
    return chosen?.[0] ?? null
  }

  selectImages(): Promise<string[] | null> {
    return this.choose({
      kind: 'file',
      multiple: true,
      title: 'Select Images',
      buttonLabel: 'Select',
      filters: [IMAGES],
    })
  }

  async selectFolder(): Promise<string | null> {
    const chosen = await this.choose({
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
   * Returns the given path, or an empty string if the file is in a temporary folder and will soon be deleted. Files
   * that are dragged from a mail or an archive are in such folders.
   */
  async pathUnlessTemporary(path: string | null | undefined): Promise<string> {
    if (!path) return ''
    const { temp, systemTemp } = this.desktop.paths
    await access(path, constants.R_OK)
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
   * Deletes everything in Orvella's temporary folder that is older than a day, except the `needed` paths. Such files
   * are left over from interrupted work, such as an import whose window was closed.
   */
  async deleteOldTempFiles(needed: ReadonlySet<string> = new Set()): Promise<void> {
    const { temp } = this.desktop.paths
    const names = await readdir(temp).catch(() => [])
    await Promise.all(
      names.map(async (name) => {
        const path = join(temp, name)
        if (needed.has(path)) return
        // Uses `ctimeMs`, because a copy has the same `mtimeMs` as its original on some systems.
        const { ctimeMs } = await lstat(path)
        if (this.now() - ctimeMs > DAY) await rm(path, { recursive: true })
      }),
    ).catch((error: unknown) => console.warn('[Files] Could not delete old temporary pictures:', error))
  }

  private async choose(options: OpenDialogOptions): Promise<string[] | null> {
    const { canceled, paths, grants } = await this.desktop.showOpenDialog({ ...options, wantGrants: true })
    if (canceled || paths.length === 0) return null
    await this.registerDialogBookmarks(paths, grants)
    return paths
  }

  private tempPath(random: string, extension: string): string {
    return join(this.desktop.paths.temp, `${TEMP_PREFIX}-${this.now()}-${random}${extension}`)
  }

  private grants(): Readonly<Record<string, FolderGrant>> {
    const stored = this.storage.view<Record<string, FolderGrant>>(GRANTS_KEY, 'object')
    return stored && !Array.isArray(stored) ? stored : {}
  }

  private coveringGrant(path: string): CoveringGrant | null {
    if (!this.isMasBuild()) return null
    const grants = this.grants()
    const key = Object.keys(grants)
      .filter((granted) => this.isSubPath(granted, path))
      .reduce((nearest, granted) => (granted.length > nearest.length ? granted : nearest), '')
    return key ? { key, bookmark: grants[key]?.bookmark ?? null } : null
  }

  /**
   * Begins access to a path with its grant. If this fails, the error gets a code, because the system's own error
   * doesn't always have one.
   */
  private startAccess(grant: string): () => void {
    try {
      return this.desktop.startAccessingGrant(grant)
    } catch (error) {
      throw Object.assign(new Error('The system refused a folder grant', { cause: error }), {
        code: 'EACCES',
      })
    }
  }
}

const nameOf = (path: string): string => basename(path) || path

const lostAccessMessage = (path: string): string =>
  `Orvella lost access to "${nameOf(resolve(path))}". Please re-select it in Orvella to continue.`

function release(stop: () => void): void {
  try {
    stop()
  } catch (error) {
    console.error('Failed to release security-scoped resource:', error)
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
