import { randomUUID } from 'node:crypto'
import { closeSync, fsyncSync, openSync, rmSync } from 'node:fs'
import { open, rm, writeFile } from 'node:fs/promises'
import { renameWithRetries, renameWithRetriesSync } from '../../platform/busyFiles'

/**
 * Writes a temp file and then renames it, so that neither a crash nor a power cut leaves half a file. `isReplaceable`
 * says that the content can be made again. Then a power cut may destroy it, but writing is faster.
 */
export async function replaceFile(
  path: string,
  content: string | Uint8Array,
  { isReplaceable = false } = {},
): Promise<void> {
  const temp = `${path}.${process.pid}-${randomUUID()}.tmp`
  try {
    await writeFile(temp, content)
    if (!isReplaceable) await flush(temp)
    await renameWithRetries(temp, path)
  } catch (error) {
    await rm(temp, { force: true }).catch(() => {})
    throw error
  }
}

async function flush(path: string): Promise<void> {
  const file = await open(path, 'r+')
  try {
    await file.sync().catch(throwUnlessUnsupported)
  } finally {
    await file.close()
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
      try {
        fsyncSync(file)
      } catch (error) {
        throwUnlessUnsupported(error as NodeJS.ErrnoException)
      }
    } finally {
      closeSync(file)
    }
    renameWithRetriesSync(temp, path)
  } catch (error) {
    rmSync(temp, { force: true })
    throw error
  }
}

/** Some network drives can't confirm that a file is really on the disk. Files are saved there all the same. */
function throwUnlessUnsupported(error: NodeJS.ErrnoException): void {
  if (!['EINVAL', 'ENOSYS', 'ENOTSUP', 'EOPNOTSUPP'].includes(error.code ?? '')) throw error
}
