/*
 * Creates the desktop entry in a temporary home folder and looks it up the way a Wayland desktop
 * would, by a name built from a window's address. The expected name comes from `StartPages` and
 * not from the constant in the code, so a change to either one alone fails here.
 */
import { existsSync, mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { StartPages } from '../windows/startPages'
import { nameWindowsOnWayland } from './desktopEntry'

it('a Wayland desktop finds the name and icon for each of Orvella’s windows', () => {
  const home = mkdtempSync(join(tmpdir(), 'desktop-entry-'))
  const applications = join(home, '.local', 'share', 'applications')
  nameWindowsOnWayland(['/bin/orvella'], '/icons/orvella.svg', { HOME: home })
  expect(existsSync(applications)).toBe(false)

  nameWindowsOnWayland(['/bin/orvella'], '/icons/orvella.svg', { HOME: home, WAYLAND_DISPLAY: 'wayland-0' })
  const startPages = new StartPages()
  // Both pages must lead to the same file, since one call writes a single entry.
  for (const { path } of [startPages.add(), startPages.add()]) {
    // Chromium makes a window's name from the host and path of its first address.
    const { hostname, pathname } = new URL(path, 'http://127.0.0.1:23456')
    const name = `chrome-${`${hostname}_${pathname}`.replaceAll('/', '_')}-Default`
    const entry = readFileSync(join(applications, `${name}.desktop`), 'utf8')
    expect(entry).toMatch(/^Name=Orvella$[^]*^Icon=\/icons\/orvella.svg$/m)
  }
})
