import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * What the makers have set for a packaged copy, by the names that the environment has for it. Null in a source
 * checkout, which has no such file.
 */
export function readPackagedSettings(app: string): Record<string, string> | null {
  try {
    return JSON.parse(readFileSync(join(app, 'packaged.json'), 'utf8')) as Record<string, string>
  } catch {
    return null
  }
}
