import { createHash } from 'node:crypto'
import { readFileSync, realpathSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

const LONGEST_SCRIPT = 100_000

/**
 * Whether a browser comes from the Snap Store. Also true for Ubuntu's "chromium-browser", a script that starts such a
 * browser.
 */
export function isFromSnapStore(program: string): boolean {
  try {
    const real = realpathSync(program)
    if (real === '/usr/bin/snap') return true
    if (statSync(real).size > LONGEST_SCRIPT) return false
    const text = readFileSync(real, 'latin1')
    return text.startsWith('#!') && text.includes('/snap/bin/')
  } catch {
    return false
  }
}

/**
 * The folder for the browser's profiles. This is the data folder, unless the browser comes from the Snap Store: such a
 * browser can't open hidden folders, and the data folder is hidden.
 */
export function profilesFolder(browser: string | null, userData: string, home = homedir()): string {
  if (!browser || !isFromSnapStore(browser)) return userData
  const name = createHash('sha256').update(userData).digest('hex').slice(0, 16)
  return join(home, 'snap', 'chromium', 'common', `orvella-${name}`)
}
