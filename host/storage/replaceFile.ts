import { randomUUID } from 'node:crypto'
import { closeSync, fsyncSync, openSync, rmSync } from 'node:fs'
import { open, rm, writeFile } from 'node:fs/promises'
import { renameWithRetries, renameWithRetriesSync } from '../../platform/busyFiles'

/**
 * Writes a temp file and then renames it, so that neither a crash nor a power cut leaves half a file. If `flush` is
 * false, writing is faster, but a power cut may destroy the new file. So use this only for content that can be made
 * again.
 */
export async function replaceFile(
  path: string,
  content: string | Uint8Array,
  { flush = true } = {},
): Promise<void> {
  const temp = `${path}.${process.pid}-${randomUUID()}.tmp`
  try {
    // The file is flushed before it is closed, because Windows may refuse to open it again: virus scanners read each
    // new file.
    const file = await open(temp, 'w')
    try {
      await writeFile(file, content)
      if (flush) await file.sync().catch(rethrowIfDataWasLost)
    } finally {
      await file.close()
    }
    await renameWithRetries(temp, path)
  } catch (error) {
    await rm(temp, { force: true }).catch(() => {})
    throw error
  }
}

/**
 * Like `replaceFile`, but synchronous, and only this system user can read the file. `write` writes the new content,
 * which is in a file at `tempPath` until it is complete.
 */
export function replaceFileSync(path: string, tempPath: string, write: (file: number) => void): void {
  try {
    const file = openSync(tempPath, 'w', 0o600)
    try {
      write(file)
      try {
        fsyncSync(file)
      } catch (error) {
        rethrowIfDataWasLost(error)
      }
    } finally {
      closeSync(file)
    }
    renameWithRetriesSync(tempPath, path)
  } catch (error) {
    rmSync(tempPath, { force: true })
    throw error
  }
}

/**
 * Handles an error of `sync`. Throws it again if data was lost, for example because the disk is full. Ignores all other
 * errors: some network drives and cloud drives can't confirm that a file is written, and each reports another error.
 */
export function rethrowIfDataWasLost(error: unknown): void {
  if (['EIO', 'ENOSPC', 'EDQUOT'].includes((error as NodeJS.ErrnoException).code ?? '')) throw error
}
