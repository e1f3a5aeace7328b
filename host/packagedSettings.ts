import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * The environment variables whose values were stored in this packaged copy when it was built. Null if their file is
 * missing, as in a source checkout, or can't be read.
 */
export function readPackagedSettings(applicationFolder: string): Record<string, string> | null {
  try {
    return JSON.parse(readFileSync(join(applicationFolder, 'packaged.json'), 'utf8')) as Record<
      string,
      string
    >
  } catch {
    return null
  }
}
