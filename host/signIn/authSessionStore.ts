import { closeSync, fsyncSync, mkdirSync, openSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { readWithRetriesSync } from '../../platform/busyFiles'
import type { SavedSession, SessionToSave, SignedOutMarker } from '../../shared/bridge/account'
import { isObject } from '../../shared/jsonObject'
import { replaceFileSync } from '../storage/replaceFile'
import { jsonErrorMessageWithoutContent } from '../storage/toLoggable'
import { hasCode } from '../../shared/errorCodes'

/**
 * Keeps the window's sign-in on disk. All methods are synchronous: the account server accepts each refresh token only
 * once, so the next token must be on disk before the window continues.
 */
export class AuthSessionStore {
  private readonly temp: string

  constructor(private readonly file: string) {
    this.temp = `${file}.${process.pid}.tmp`
    this.removeLeftovers()
  }

  /** Returns null if nothing is saved, or if the file can't be read. */
  read(): SavedSession | SignedOutMarker | null {
    try {
      // Tries again if the file is only locked. If it counted as missing, the page would replace it by its own session,
      // which may be older.
      const value: unknown = JSON.parse(readWithRetriesSync(this.file).toString())
      return isObject(value) ? (value as unknown as SavedSession | SignedOutMarker) : null
    } catch (error) {
      if (!hasCode(error, 'ENOENT')) {
        console.error(
          `[AuthSessionStore] Could not read saved session: ${jsonErrorMessageWithoutContent(error)}`,
        )
      }
      return null
    }
  }

  save({ accessToken, refreshToken, user, savedAt }: SessionToSave): void {
    if (typeof refreshToken !== 'string' || !refreshToken) throw new Error('A session needs a refresh token')
    this.write({
      accessToken: accessToken ?? null,
      refreshToken,
      user: user ?? null,
      savedAt: savedAt ?? Date.now(),
    })
  }

  /**
   * Replaces the saved session by the time of the sign-out, so that an older session in the page's local storage isn't
   * restored.
   */
  clear({ signedOutAt }: Partial<SignedOutMarker> = {}): void {
    this.write({ signedOutAt: signedOutAt ?? Date.now() })
  }

  private write(record: SavedSession | SignedOutMarker): void {
    mkdirSync(dirname(this.file), { recursive: true })
    replaceFileSync(this.file, this.temp, (file) => writeFileSync(file, JSON.stringify(record)))
    this.flushFolder()
  }

  /**
   * Flushes the folder, because a power failure could otherwise undo the renaming of the file. Errors are ignored,
   * because some systems can't flush a folder.
   */
  private flushFolder(): void {
    try {
      const folder = openSync(dirname(this.file), 'r')
      try {
        fsyncSync(folder)
      } finally {
        closeSync(folder)
      }
    } catch {
      return
    }
  }

  /** Deletes the temp files that remain if a process was killed while writing. These files contain tokens. */
  private removeLeftovers(): void {
    const folder = dirname(this.file)
    try {
      for (const name of readdirSync(folder)) {
        if (name.startsWith(`${basename(this.file)}.`) && name.endsWith('.tmp')) rmSync(join(folder, name))
      }
    } catch (error) {
      if (hasCode(error, 'ENOENT')) return
      console.warn('[AuthSessionStore] Could not remove an unfinished copy:', (error as Error).message)
    }
  }
}
