import { statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Desktop } from '../../../platform/desktop'

/** macOS gives an icon the menu bar's colour if its file name ends with "Template". */
const CANDIDATES = ['trayTemplate.png', 'tray-icon.svg']

const DRAWN = `<svg xmlns="http://www.w3.org/2000/svg" width="18" height="18" viewBox="0 0 18 18">
  <rect x="2" y="3" width="14" height="10" rx="2" fill="black" />
  <rect x="4.5" y="5.5" width="9" height="5" rx="1" fill="white" />
  <rect x="7" y="14.5" width="4" height="1.5" rx="0.75" fill="black" />
</svg>
`

/** Returns the path of the icon. If the application has no icon file, draws a TV and stores it in the data folder. */
export function findOrDrawTrayIcon({ paths }: Pick<Desktop, 'paths'>): string {
  const found = CANDIDATES.map((name) => join(paths.app, 'icons', name)).find(isFilled)
  if (found) return found
  const drawn = join(paths.userData, 'tray-icon.svg')
  writeFileSync(drawn, DRAWN)
  return drawn
}

const isFilled = (path: string): boolean => (statSync(path, { throwIfNoEntry: false })?.size ?? 0) > 0
