import type { LibraryAccess } from '../../../shared/bridge/library'
import { codedError } from '../../../shared/errorCodes'
import { messageOf } from '../../../shared/messageOf'
import type { FileSystemService } from '../../storage/fileSystemService'
import type { LibraryFolder } from './libraryFolder'

/**
 * Checks whether Orvella may use the save folder. The Mac App Store build needs the user's permission. After a refusal,
 * Orvella doesn't ask again by itself until its next start.
 */
export class LibraryAccessCheck {
  /** The save folder for which the user was last asked for permission. */
  private askedFor: string | null = null

  constructor(
    private readonly files: FileSystemService,
    private readonly folder: LibraryFolder,
  ) {}

  async checkLibraryPermission({ promptIfMissing = false } = {}): Promise<LibraryAccess> {
    const path = this.folder.saveFolderPath
    if (!this.files.isMasBuild() || path === null || this.files.isSandboxSafePath(path)) return { ok: true }
    const grant = this.files.getBookmarkEntry(path)
    if (grant && (await this.files.bookmarkGrantsAccess(grant.bookmark, path))) return { ok: true }
    if (!promptIfMissing || this.askedFor === path) return { ok: false, reason: 'missing-bookmark', path }

    // Set before the dialog opens, so that other requests don't open a second dialog.
    this.askedFor = path
    try {
      await this.files.ensureFolderAccess(path)
      return { ok: true }
    } catch (error) {
      return { ok: false, reason: 'prompt-canceled', path, error: messageOf(error) }
    }
  }

  /**
   * Asks the user for permission if necessary, and throws if Orvella may not use the save folder. The error has the
   * code LIBRARY_ACCESS_DENIED, so that the bridge informs the window.
   */
  async askForMissingLibraryAccessOrThrow(): Promise<void> {
    const access = await this.checkLibraryPermission({ promptIfMissing: true })
    if (access.ok) return
    const { path, reason } = access
    const message = `Orvella lost access to "${path}". Re-select your save folder to continue.`
    throw Object.assign(codedError('LIBRARY_ACCESS_DENIED', message), { path, reason })
  }

  allowPromptAgain(): void {
    this.askedFor = null
  }
}
