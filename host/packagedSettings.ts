import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * The settings that the developers have put into a packaged copy. They have the names of the environment variables.
 * Null in a source checkout, which has no such file.
 */
export function readPackagedSettings(app: string): Record<string, string> | null {
  try {
    return JSON.parse(readFileSync(join(app, 'packaged.json'), 'utf8')) as Record<string, string>
  } catch {
    return null
  }
}
