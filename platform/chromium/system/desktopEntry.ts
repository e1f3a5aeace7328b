import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, isAbsolute, join } from 'node:path'
import { START_PATH } from '../windows/startPages'

/** Returns the text of a file that describes a program to Linux desktops. */
export function desktopEntryFor(command: readonly string[], moreLines: readonly string[] = []): string {
  const line = command
    .map((part) => `"${part.replace(/(["\\`$])/g, '\\\\$1').replaceAll('%', '%%')}"`)
    .join(' ')
  return ['[Desktop Entry]', 'Type=Application', 'Name=Orvella', `Exec=${line}`, ...moreLines, ''].join('\n')
}

/**
 * The name by which Wayland desktops know Orvella's windows. The browser makes it from the first address of a window,
 * and ignores `--class`.
 */
const WINDOW_NAME = `chrome-127.0.0.1_${START_PATH.replaceAll('/', '_')}-Default`

/**
 * Writes a file that tells Wayland desktops the name and icon of Orvella's windows. Without it, GNOME shows
 * `WINDOW_NAME` and a generic icon in its top bar. Desktops look for such files only in the user's real home folder, so
 * the file is there even if Orvella uses another home folder. With `NoDisplay`, it isn't listed among the user's
 * applications.
 */
export function nameWindowsOnWayland(command: readonly string[], icon: string, env = process.env): void {
  if (!env.WAYLAND_DISPLAY) return
  const { XDG_DATA_HOME: chosen = '' } = env
  const dataFolder = isAbsolute(chosen) ? chosen : join(env.HOME || homedir(), '.local', 'share')
  const path = join(dataFolder, 'applications', `${WINDOW_NAME}.desktop`)
  const entry = desktopEntryFor(command, [`Icon=${icon}`, 'NoDisplay=true'])
  try {
    if (readIfExists(path) === entry) return
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, entry)
  } catch (error) {
    console.warn('[Desktop] The desktop will show a generic icon for the window:', error)
  }
}

function readIfExists(path: string): string | null {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return null
  }
}
