import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { readWithRetriesSync } from '../platform/busyFiles'

/**
 * The environment variables whose values were stored in this packaged copy when it was built. Null in a source
 * checkout, which has no file with them. Throws if the file can't be read: it contains the key that decrypts the user's
 * data, and without this key, Orvella would treat the data as damaged.
 */
export function readPackagedSettings(applicationFolder: string): Record<string, string> | null {
  const file = join(applicationFolder, 'packaged.json')
  if (!existsSync(file)) return null
  return JSON.parse(readWithRetriesSync(file).toString()) as Record<string, string>
}
