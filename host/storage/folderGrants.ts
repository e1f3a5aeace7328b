import { access, mkdir } from 'node:fs/promises'
import { constants } from 'node:fs'
import { basename, resolve } from 'node:path'
import { codedError } from '../../shared/errorCodes'
import type { Desktop } from '../../platform/desktop'
import type { AtomicStorageService } from './atomicStorageService'
import { isPathInside } from './isPathInside'

const GRANTS_KEY = 'masSecurityScopedBookmarks'

/**
 * The permission to use a file or folder. macOS gives it when the user chooses the file or folder, and it stays valid
 * after a restart.
 */
export interface FolderGrant {
  /** The text by which macOS recognises the permission. */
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
 * Keeps the permissions to use files and folders. The Mac App Store build needs such a grant for each path outside its
 * own folders. All other builds use files without grants.
 */
export class FolderGrants {
  constructor(
    protected readonly desktop: Desktop,
    private readonly storage: AtomicStorageService,
    protected readonly now: () => number = Date.now,
  ) {}

  isMasBuild(): boolean {
    return this.desktop.buildKind === 'mac-app-store'
  }

  /** Whether a path is in one of Orvella's own folders, which need no grant: those for data and for temporary files. */
  isSandboxSafePath(path: string): boolean {
    const { temp, userData } = this.desktop.paths
    return [temp, userData].some((folder) => isSubPath(folder, path))
  }

  /** Stores the permission for a path. Does nothing if there is no bookmark, or if this build needs no grants. */
  async saveSecurityScopedBookmark(path: string, bookmark: string | null | undefined): Promise<void> {
    if (!this.isMasBuild() || !path || !bookmark) return
    const grant: FolderGrant = { bookmark, updatedAt: new Date(this.now()).toISOString() }
    await this.storage.atomicWrite(GRANTS_KEY, { ...this.grants(), [resolve(path)]: grant })
  }

  /**
   * Returns the grant for a path, or for the nearest folder that contains it. Null if there is no grant, or if
   * this build needs none.
   */
  getBookmarkEntry(path: string): CoveringGrant | null {
    if (!this.isMasBuild()) return null
    const grants = this.grants()
    const key = Object.keys(grants)
      .filter((granted) => isSubPath(granted, path))
      .reduce((nearest, granted) => (granted.length > nearest.length ? granted : nearest), '')
    return key ? { key, bookmark: grants[key]?.bookmark ?? null } : null
  }

  private async removeBookmarkByKey(key: string): Promise<void> {
    const { [key]: removed, ...others } = this.grants()
    if (this.isMasBuild() && removed) await this.storage.atomicWrite(GRANTS_KEY, others)
  }

  /** Whether the bookmark still allows writing into the folder. Creates the folder if it is missing. */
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

  /** Stores the permissions for the paths that the user has chosen in a dialog. `bookmarks` has one for each path. */
  protected async registerDialogBookmarks(
    paths: readonly string[],
    bookmarks: readonly string[] = [],
  ): Promise<void> {
    for (const [i, path] of paths.entries()) await this.saveSecurityScopedBookmark(path, bookmarks[i])
  }

  /**
   * In the Mac App Store build, makes sure that Orvella may write into the folder, and asks the user for permission if
   * necessary. Throws if the user cancels or chooses another folder that doesn't contain `folder`. Returns the folder.
   */
  async ensureFolderAccess(folder: string): Promise<string> {
    if (!this.isMasBuild() || !folder || this.isSandboxSafePath(folder)) return folder
    const target = resolve(folder)
    const name = nameOf(target)
    const stored = this.getBookmarkEntry(target)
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
    const createAccessError = (rest: string) =>
      codedError('FOLDER_NOT_GRANTED', `Orvella needs access to "${name}"${rest}`)
    if (!chosen) throw createAccessError(' to save images. Select that folder to continue.')
    if (!isSubPath(chosen, target)) throw createAccessError('. Please choose that folder to continue.')
    await this.saveSecurityScopedBookmark(chosen, grants?.[0])
    return target
  }

  private async deleteGrantsCovering(paths: readonly string[]): Promise<void> {
    for (const path of paths) {
      const grant = this.getBookmarkEntry(path)
      if (!grant) continue
      console.warn(`[Files] Forgetting the grant for ${grant.key}: access was refused`)
      await this.removeBookmarkByKey(grant.key)
    }
  }

  /**
   * Runs an operation on files that may be outside Orvella's own folders, with the grants that they need. Throws
   * FOLDER_NOT_GRANTED if a grant is missing. If the system denies access in spite of a grant, the grant is deleted and
   * the error has the code LIBRARY_ACCESS_DENIED.
   */
  async withScopedAccess<T>(paths: Paths, operation: () => T | Promise<T>): Promise<T> {
    if (!this.isMasBuild()) return operation()
    const scoped: string[] = []
    const accesses = new Map<string, () => void>()
    try {
      for (const path of [paths].flat()) {
        if (typeof path !== 'string' || !path.trim() || this.isSandboxSafePath(path)) continue
        scoped.push(resolve(path))
        const bookmark = this.getBookmarkEntry(path)?.bookmark
        if (!bookmark) throw codedError('FOLDER_NOT_GRANTED', lostAccessMessage(path))
        if (!accesses.has(bookmark)) accesses.set(bookmark, this.startAccess(bookmark))
      }
      return await operation()
    } catch (error) {
      if (!scoped[0] || !isAccessError(error)) throw error
      await this.deleteGrantsCovering(scoped)
      throw codedError('LIBRARY_ACCESS_DENIED', lostAccessMessage(scoped[0]), { cause: error })
    } finally {
      for (const stop of [...accesses.values()].reverse()) release(stop)
    }
  }

  private grants(): Readonly<Record<string, FolderGrant>> {
    const stored = this.storage.view<Record<string, FolderGrant>>(GRANTS_KEY, 'object')
    return stored && !Array.isArray(stored) ? stored : {}
  }

  /**
   * Begins to use a file or folder with macOS's permission (`bookmark`), and returns the function that ends this. If
   * this fails, the error gets a code, because the system's own error doesn't always have one.
   */
  private startAccess(bookmark: string): () => void {
    try {
      return this.desktop.startAccessingGrant(bookmark)
    } catch (error) {
      throw Object.assign(new Error('The system refused a folder grant', { cause: error }), {
        code: 'EACCES',
      })
    }
  }
}

/** Whether `target` is `parent` itself or inside it. */
const isSubPath = (parent: string, target: string): boolean => isPathInside(resolve(parent), resolve(target))

function isAccessError(error: unknown): boolean {
  const code = (error as NodeJS.ErrnoException | null)?.code
  return code === 'EPERM' || code === 'EACCES'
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
