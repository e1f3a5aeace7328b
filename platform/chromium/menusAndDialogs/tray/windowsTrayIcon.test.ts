/*
 * Runs `WindowsTrayIcon` with small Node.js scripts in place of the real tray program. Each script
 * speaks the same protocol: it prints "menu" to ask for the menu, and may read it as a line of
 * JSON and print the key of an item. One test covers the choice of an item, the other a program
 * that breaks down.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, it, vi } from 'vitest'
import { eventually } from '../../../../script/eventually'
import type { MenuItem } from '../../../desktop'
import { WindowsTrayIcon } from './windowsTrayIcon'

/** Creates a tray icon that runs the given code instead of the real tray program, which needs Windows. */
function showIcon(code: string): WindowsTrayIcon {
  const program = join(mkdtempSync(join(tmpdir(), 'tray-')), 'program.cjs')
  writeFileSync(program, code)
  return new WindowsTrayIcon(program, 'icon.ico', 'Orvella')
}

describe.concurrent('the tray icon on Windows', () => {
  it('runs the item that the user sees, even if the menu has changed since it was opened', async () => {
    const tray = showIcon(`
      console.log('menu')
      process.stdin.once('data', (menu) => {
        const evening = JSON.parse(menu).find(({ label }) => label === 'Evening\\n居間')
        console.log(evening.submenu.find(({ label }) => label === 'Run Now').key)
        process.stdin.unref()
      })`)
    const runs: string[] = []
    const automation = (label: string): MenuItem => {
      const runNow = { label: 'Run Now', click: () => void runs.push(label) }
      return { label, submenu: [{ label: 'TV', enabled: false }, { type: 'separator' }, runNow] }
    }
    let automations = [automation('Morning'), automation('Evening\n居間')]
    // Each build puts "New" in front for the next one. Evening has index 1 in the first menu, but
    // Morning would have it in the second, so looking up the key in a newly built menu would run
    // the wrong item.
    tray.setMenu(() => {
      const menu = automations
      automations = [automation('New'), ...automations]
      tray.refreshMenu()
      return menu
    })
    await eventually(() => expect(runs).toEqual(['Evening\n居間']))
  })

  it('may fail without harm to Orvella', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    // With its input closed, the program can't take the menu that it asks for. The later exception
    // is printed to stderr, which ends up in the warning.
    showIcon(`
      require('fs').closeSync(0)
      console.log('menu')
      setTimeout(() => { throw new Error('No taskbar') }, 100)`)
    await eventually(() => expect(String(warn.mock.calls)).toContain('No taskbar'))
    warn.mockRestore()
  })
})
