import { randomUUID } from 'node:crypto'
import { closeSync, openSync, rmSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { renameWithRetries, renameWithRetriesSync } from '../../platform/busyFiles'

/** Writes a temp file and then renames it, so that a crash never leaves half a file. */
export async function replaceFile(path: string, content: string | Uint8Array): Promise<void> {
  const temp = `${path}.${process.pid}-${randomUUID()}.tmp`
  try {
    await writeFile(temp, content)
    await renameWithRetries(temp, path)
  } catch (error) {
    await rm(temp, { force: true }).catch(() => {})
    throw error
  }
}

/**
 * Like `replaceFile`, but synchronous, and only this system user can read the file. `write` writes the file's content.
 */
export function replaceFileSync(path: string, temp: string, write: (file: number) => void): void {
  try {
    const file = openSync(temp, 'w', 0o600)
    try {
      write(file)
    } finally {
      closeSync(file)
    }
    renameWithRetriesSync(temp, path)
  } catch (error) {
    rmSync(temp, { force: true })
    throw error
  }
}
