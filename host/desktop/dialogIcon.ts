import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Desktop } from '../../platform/desktop'

/** Returns the path of the application's icon for message boxes. Undefined if the file is missing. */
export function getDialogIcon({ paths }: Desktop): string | undefined {
  const icon = join(paths.app, 'icons', 'orvella.svg')
  return existsSync(icon) ? icon : undefined
}
