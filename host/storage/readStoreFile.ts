import { readWithRetriesSync } from '../../platform/busyFiles'
import { hasCode } from '../../shared/errorCodes'

/** Thrown if the system refuses to read a file of the store, for example because another program has locked it. */
export class UnreadableStoreError extends Error {
  constructor(path: string, cause: unknown) {
    super(
      `Orvella can't read its data in ${path}. Another program may be using this file. Try again in a minute.`,
      { cause },
    )
  }
}

/** Null if the file is missing. Throws an `UnreadableStoreError` if it can't be read. */
export function readStoreFile(path: string): Buffer | null {
  try {
    return readWithRetriesSync(path)
  } catch (error) {
    if (hasCode(error, 'ENOENT')) return null
    throw new UnreadableStoreError(path, error)
  }
}
