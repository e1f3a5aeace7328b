/*
 * Checks which lines reach yad's input and how nested menus become rows. The first test puts a
 * shell script named yad on the PATH, which copies its input to a file, and compares this file
 * with the exact expected text. The second calls `flattenMenuForTray` directly and needs no
 * process.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { describe, expect, it, vi } from 'vitest'
import { eventually } from '../../../../script/eventually'
import { flattenMenuForTray, LinuxTrayIcon } from './linuxTrayIcon'

it.runIf(process.platform === 'linux')(
  "a TV's name can't give instructions to the program that shows the tray",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'tray-'))
    const heard = join(folder, 'heard')
    writeFileSync(join(folder, 'yad'), `#!/bin/sh\ncat > '${heard}'\n`, { mode: 0o755 })
    // The folder comes first, so the fake is found before an installed yad. The child process gets
    // its environment when `create` spawns it, so the stub can be removed right after.
    vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
    const name = ['\n', '\r', '\0', '\u2028', '\u2029'].map((end) => `TV${end}action:calc`).join('')
    const tray = LinuxTrayIcon.create('icon.svg', name, () => {})!
    vi.unstubAllEnvs()
    tray.setMenu(() => [{ label: name }, { label: '居間 – Küche', click() {} }])
    // The script sleeps for a second before it starts yad, so the file doesn't exist at first.
    await eventually(() => expect(readFileSync(heard, 'utf8')).toContain('menu:'))
    const oneLine = 'TV action:calc'.repeat(5)
    // The first item has no action and gets no command. The second has index 1, hence "echo 1".
    expect(readFileSync(heard, 'utf8')).toBe(`tooltip:${oneLine}\nmenu:${oneLine}|居間 – Küche!echo 1\n`)
  },
)

describe('the menu of the tray', () => {
  it('has one level with all actions', () => {
    const runs = { evening: vi.fn(), a: vi.fn(), b: vi.fn() }
    const rows = flattenMenuForTray([
      { label: 'Automations', enabled: false },
      {
        label: 'Evening',
        submenu: [
          { label: 'TV', enabled: false },
          { label: 'Run Now', click: runs.evening },
        ],
      },
      { type: 'separator' },
      {
        label: 'More',
        submenu: [
          { label: 'A', click: runs.a },
          { label: 'B', click: runs.b },
        ],
      },
    ])
    // "TV" is disabled and has no action, which leaves "Evening" with one choice that it runs
    // itself.
    expect(rows.map(({ label }) => label)).toEqual(['Automations', 'Evening', '', 'More: A', 'More: B'])
    expect(rows.map(({ run }) => run)).toEqual([undefined, runs.evening, undefined, runs.a, runs.b])
  })
})
