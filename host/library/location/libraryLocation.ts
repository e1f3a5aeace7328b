import type {
  AppSettings,
  LibraryPreferences,
  LibraryPreferencesPatch,
} from '../../../shared/bridge/settings'
import { messageOf } from '../../../shared/messageOf'
import type { AppSettingsService } from '../../storage/appSettingsService'
import type { FileSystemService } from '../../storage/fileSystemService'
import { DEFAULT_DOWNLOADS_COLLECTION_ID } from '../collections'
import type { LibraryAccessCheck } from './libraryAccess'
import type { LibraryDisk } from './libraryDisk'
import { collectionsFolder, listTree } from './libraryFolder'
import { assertUsableSaveFolder, saveFolderFor, moveCollectionLibraryRoot } from './saveFolder'
import type { MovedLibrary } from './saveFolder'
import { migrateLegacyCollections } from './legacyCollections'
import { PathRebase, isSameFolder } from './pathRebase'
import type { LibraryMoveContext } from './pathRebase'
import type { PhotoWrites } from '../photoWrites'

const LIBRARY_MIGRATION_VERSION = 1

export interface LocationContext extends LibraryMoveContext {
  files: FileSystemService
  settings: AppSettingsService
  access: LibraryAccessCheck
  disk: LibraryDisk
  writes: PhotoWrites
}

/**
 * Opens the library in the save folder that the settings name. If the user chooses another save folder, the library can
 * be moved there.
 */
export class LibraryLocation {
  private readonly rebase: PathRebase
  /** True while the library moves to another save folder. This takes minutes if the folder is on another disk. */
  isMoving = false

  constructor(private readonly context: LocationContext) {
    this.rebase = new PathRebase(context)
  }

  configureLibrary(library: Partial<LibraryPreferences> = {}): Promise<void> {
    const { writes, record } = this.context
    return writes.runMove(() => record.runExclusive(() => this.configureUnlocked(library)))
  }

  /**
   * Saves the preferences and returns the settings. Throws if the save folder would change while pictures are written.
   */
  async updateLibraryPreferences(patch: LibraryPreferencesPatch = {}): Promise<AppSettings> {
    const { writes, record, settings, files } = this.context
    const given = patch.saveFolderPath?.trim()
    const chosen = given && (await saveFolderFor(files, given))
    return writes.runMove(() => {
      const current = settings.current().library.saveFolderPath
      const next = patch.saveFolderPath === null ? null : chosen || current
      if (!isSameFolder(current, next)) writes.throwIfWriting()
      this.isMoving = patch.moveExistingLibrary === true
      return record
        .runExclusive(() => this.change(patch, current, next))
        .finally(() => (this.isMoving = false))
    })
  }

  private async change(
    patch: LibraryPreferencesPatch,
    current: string | null,
    next: string | null,
  ): Promise<AppSettings> {
    const { settings } = this.context
    const isOther = !isSameFolder(current, next)
    const isMove = patch.moveExistingLibrary === true && isOther
    if (next && isOther) await assertUsableSaveFolder(this.context.files, next)
    const moved = isMove && current && next ? await this.moveLibrary(current, next) : null
    try {
      if (moved?.isCopy) await this.rebase.setPendingLibraryRebase(current!, next!, true)
      await settings.throwingIfNotSaved().updateLibraryPreferences({ ...patch, saveFolderPath: next })
    } catch (error) {
      if (moved) await this.undoMove(moved)
      throw error
    }
    await this.configureUnlocked(settings.current().library, {
      isChosen: Boolean(patch.saveFolderPath?.trim()),
    })
    if (moved) await this.completeMove()
    return settings.current()
  }

  private async moveLibrary(from: string, to: string): Promise<MovedLibrary | null> {
    const { files, disks } = this.context
    await this.rebase.setPendingLibraryRebase(from, to)
    let moved: MovedLibrary | null = null
    try {
      moved = await moveCollectionLibraryRoot(files, disks, from, to)
      return moved
    } finally {
      if (!moved) await this.forgetMove()
    }
  }

  private async undoMove(moved: MovedLibrary): Promise<void> {
    try {
      await moved.undo()
      await this.forgetMove()
    } catch (error) {
      // The library may still be in the new folder. The record of the move isn't deleted, so that the next start finds
      // the library there.
      console.error('[Library] Could not move the library back:', messageOf(error))
    }
  }

  /** Deletes the record of the move. If this fails, the next start deletes it. */
  private forgetMove(): Promise<void> {
    return this.rebase.setPendingLibraryRebase().catch((error: unknown) => {
      console.warn('[Library] Could not forget a move:', messageOf(error))
    })
  }

  private async completeMove(): Promise<void> {
    try {
      await this.rebase.completePendingLibraryRebase()
    } catch (error) {
      console.warn('[Library] The next start finishes the move:', messageOf(error))
    }
  }

  private async configureUnlocked(
    library: Partial<LibraryPreferences>,
    { isChosen = false } = {},
  ): Promise<void> {
    const { folder, access, disk, collections, settings } = this.context
    const saveFolderPath = library.saveFolderPath?.trim() || null
    if (saveFolderPath !== folder.saveFolderPath) access.allowPromptAgain()
    folder.saveFolderPath = saveFolderPath
    collections.defaultDownloadsCollectionId =
      library.defaultDownloadsCollectionId?.trim() || DEFAULT_DOWNLOADS_COLLECTION_ID
    if (!folder.hasConfiguredLibrary()) return

    const granted = await access.checkLibraryAccess()
    if (!granted.ok) {
      console.warn(
        `[Library] No access to ${granted.path} (${granted.reason}); its start-up migration is skipped`,
      )
      return
    }
    const isFirstStart = (library.migrationVersion ?? 0) < LIBRARY_MIGRATION_VERSION
    try {
      await this.followMovedLibrary()
      await (isFirstStart || isChosen ? folder.ensureBaseDir() : folder.requireLibrary())
      await this.rebase.completePendingLibraryRebase()
      await migrateLegacyCollections(this.context)
      await collections.ensureDefaultDownloadsCollectionUnlocked()
      await folder.withAccess(() => disk.remember(folder.saveFolderPath!))
    } catch (error) {
      console.warn(`Failed to initialize library at ${folder.saveFolderPath}: ${messageOf(error)}`)
      return
    }
    if (!isFirstStart) return
    await settings.updateLibraryPreferences({ migrationVersion: LIBRARY_MIGRATION_VERSION })
  }

  /** Finishes an interrupted move: updates the settings if the library is already complete at its new place. */
  private async followMovedLibrary(): Promise<void> {
    const { folder, files, settings } = this.context
    const pending = this.rebase.pending()
    if (!pending) return
    const { from, to, isCopied } = pending
    const [here, there] = await files.withScopedAccess([from, to], () =>
      Promise.all([listTree(collectionsFolder(from)), listTree(collectionsFolder(to))]),
    )
    const copies = new Set(there)
    const isWhole = isCopied && there.length > 0 && here.every((path) => copies.has(path))
    // The new folder lacks files of the old library. So the move is recorded again without `isCopied`, and the old
    // library isn't deleted.
    if (isCopied && !isWhole) await this.rebase.setPendingLibraryRebase(from, to)
    if (!isSameFolder(from, folder.saveFolderPath)) return
    if (there.length === 0 || (here.length > 0 && !isWhole)) return
    folder.saveFolderPath = to
    await settings.throwingIfNotSaved().updateLibraryPreferences({ saveFolderPath: to })
  }
}
