import type {
  AppSettings,
  LibraryPreferences,
  LibraryPreferencesPatch,
} from '../../../shared/bridge/settings'
import { messageOf } from '../../../shared/messageOf'
import { DEFAULT_DOWNLOADS_COLLECTION_ID } from '../records/collectionStates'
import { copyCollections } from './copyCollections'
import type { LibraryAccessCheck } from './libraryAccess'
import type { LibraryDisk } from './libraryDisk'
import { migrateLegacyCollections } from './legacyCollections'
import { collectionsFolder } from './libraryFolder'
import { LibraryMove } from './libraryMove'
import type { LibraryMoveContext } from './libraryMove'
import { assertUsableSaveFolder, isSameFolder, correctChosenSaveFolder } from './saveFolder'
import type { WritesAndFolderMoves } from '../pictures/writesAndFolderMoves'

const LIBRARY_MIGRATION_VERSION = 1

export interface LocationContext extends LibraryMoveContext {
  access: LibraryAccessCheck
  disk: LibraryDisk
  writes: WritesAndFolderMoves
}

/**
 * Keeps the library in the save folder that the user has chosen. If they choose another folder, saves this choice and,
 * if wanted, moves the library there.
 */
export class SaveFolderChoice {
  private readonly move: LibraryMove
  /** True while the library moves to another save folder. This takes minutes if the folder is on another disk. */
  isMoving = false

  constructor(private readonly context: LocationContext) {
    this.move = new LibraryMove(context)
  }

  /**
   * Opens the library in the save folder that the user has chosen. Finishes an interrupted move, adds collections that
   * were made before the user chose a save folder, and creates the Downloads collection. Failures are only logged.
   */
  configureLibrary(preferences: Partial<LibraryPreferences> = {}): Promise<void> {
    const { writes, record } = this.context
    return writes.runWhileNewWritesWait(() =>
      record.runExclusive(() => this.configureInsideLock(preferences)),
    )
  }

  /**
   * Saves the preferences and returns the settings. With `moveExistingLibrary`, also moves the library to the new save
   * folder. Throws if the save folder would change while pictures are written.
   */
  async updateLibraryPreferences(patch: LibraryPreferencesPatch = {}): Promise<AppSettings> {
    const { writes, record, settings, files } = this.context
    const given = patch.saveFolderPath?.trim()
    const chosen = given && (await correctChosenSaveFolder(files, given))
    return writes.runWhileNewWritesWait(() => {
      const current = settings.current().library.saveFolderPath
      const next = patch.saveFolderPath === null ? null : chosen || current
      if (!isSameFolder(current, next)) writes.throwIfWriting()
      this.isMoving = patch.moveExistingLibrary === true
      return record
        .runExclusive(() => this.saveSettingsAndMove(patch, current, next))
        .finally(() => (this.isMoving = false))
    })
  }

  /**
   * Copies this library's collections into the library of another save folder. Call this before the user changes to
   * that library. Otherwise, the pictures that only this library has would be missing there, also on other computers
   * that share it.
   */
  async copyCollectionsTo(chosenFolder: string): Promise<void> {
    const { writes, folder, files } = this.context
    const to = await correctChosenSaveFolder(files, chosenFolder)
    return writes.runWhileNewWritesWait(async () => {
      const from = folder.saveFolderPath
      if (from === null || isSameFolder(from, to)) return
      writes.throwIfWriting()
      await assertUsableSaveFolder(files, to)
      await files.withScopedAccess([from, to], () =>
        copyCollections(collectionsFolder(from), collectionsFolder(to)),
      )
    })
  }

  private async saveSettingsAndMove(
    patch: LibraryPreferencesPatch,
    current: string | null,
    next: string | null,
  ): Promise<AppSettings> {
    const { settings, files } = this.context
    const isOther = !isSameFolder(current, next)
    const isMove = patch.moveExistingLibrary === true && isOther && current !== null && next !== null
    if (next && isOther) await assertUsableSaveFolder(files, next)
    const saveSettings = () =>
      settings.throwingIfNotSaved().updateLibraryPreferences({ ...patch, saveFolderPath: next })
    await (isMove ? this.move.start(current, next, saveSettings) : saveSettings())
    await this.configureInsideLock(settings.current().library, {
      isChosen: Boolean(patch.saveFolderPath?.trim()),
    })
    // `configureInsideLock` normally finishes the move. If it has failed, this tries again.
    if (isMove)
      await this.move.updatePathsAndDeleteLeftovers().catch((error: unknown) => {
        console.warn('[Library] The next start finishes the move:', messageOf(error))
      })
    return settings.current()
  }

  private async configureInsideLock(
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

    const granted = await access.checkLibraryPermission()
    if (!granted.ok) {
      console.warn(
        `[Library] No access to ${granted.path} (${granted.reason}); its start-up migration is skipped`,
      )
      return
    }
    const isFirstStart = (library.migrationVersion ?? 0) < LIBRARY_MIGRATION_VERSION
    try {
      await this.move.recoverInterruptedMove()
      await (isFirstStart || isChosen ? folder.ensureBaseDir() : folder.requireLibrary())
      await this.move.updatePathsAndDeleteLeftovers()
      await migrateLegacyCollections(this.context)
      await collections.ensureDefaultDownloadsCollectionInsideLock()
      await folder.withAccess(() => disk.storeWhetherOnDiskOfAppData(folder.saveFolderPath!))
    } catch (error) {
      console.warn(`Failed to initialize library at ${folder.saveFolderPath}: ${messageOf(error)}`)
      return
    }
    if (!isFirstStart) return
    await settings.updateLibraryPreferences({ migrationVersion: LIBRARY_MIGRATION_VERSION })
  }
}
