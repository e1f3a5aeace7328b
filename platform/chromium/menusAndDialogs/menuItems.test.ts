/*
 * Checks that items left out of a drawn menu leave no stray separators behind, and that keys still
 * count places in the original menu.
 */
import { describe, expect, it, vi } from 'vitest'
import { findItemByIndexPath, toDrawnItems } from './menuItems'

describe('toDrawnItems', () => {
  it('leaves out roles that don’t work here, and its keys still lead to the right items', () => {
    const run = vi.fn()
    const [line, hide] = [{ type: 'separator' as const }, { role: 'hide' as const }]
    const menu = [
      {
        label: 'App',
        submenu: [hide, line, { label: 'Run', click: run }, line, hide, line, { label: 'Stop' }, line, hide],
      },
      { role: 'quit' as const },
    ]
    const drawn = toDrawnItems(menu)
    expect(drawn[0]!.submenu!.map(({ label, type }) => label ?? type)).toEqual(['Run', 'separator', 'Stop'])
    // "Run" is drawn first, but its key is "0.2", its place in the original submenu.
    findItemByIndexPath(menu, drawn[0]!.submenu![0]!.key)!.click!()
    expect(run).toHaveBeenCalled()
    expect(drawn[1]).toMatchObject({ label: 'Quit', accelerator: 'CmdOrCtrl+Q' })
    expect(findItemByIndexPath(menu, '5.1')).toBeUndefined()
  })
})
