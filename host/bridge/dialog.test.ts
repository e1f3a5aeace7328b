import { describe, expect, test } from 'vitest'
import type { ConfirmOptions } from '../../shared/bridge/dialogs'
import { createTestHostWithPage } from './testHostWindow'

describe('Dialogs', () => {
  test.each<[string, ConfirmOptions | undefined, number, boolean]>([
    ['OK', undefined, 1, true],
    ['Cancel', {}, 0, false],
    ['Delete', { buttons: ['Delete', 'Keep'], cancelId: 1 }, 0, true],
    ['Keep', { buttons: ['Delete', 'Keep'], cancelId: 1 }, 1, false],
  ])('a click on "%s" returns the right answer', async (_button, options, response, answer) => {
    const { ask } = createTestHostWithPage({ onMessageBox: () => response })
    expect(await ask('dialog.confirm', options)).toBe(answer)
  })

  test('a message box belongs to the window, unless the caller doesn’t want that', async () => {
    const { desktop, window, ask } = createTestHostWithPage()
    await ask('dialog.message', { message: 'Done' })
    await ask('dialog.message', { message: 'Done', attachToWindow: false })
    expect(desktop.callsTo('showMessageBox').map(([, owner]) => owner)).toEqual([window, null])
    expect(desktop.callsTo('showMessageBox')[0]![0]).toMatchObject({ title: 'Orvella', buttons: ['OK'] })
  })
})

describe('The context menu', () => {
  const item = (id: string, label = id) => ({ id, label })

  test('shows the valid ones of the first 20 entries', async () => {
    const { desktop, ask } = createTestHostWithPage({ onContextMenu: () => 'show' })
    const many = Array.from({ length: 17 }, (_, i) => item(`more-${i}`))
    const items = [item('show'), { type: 'separator' }, item('x'.repeat(65)), ...many, item('too late')]
    expect(await ask('contextMenu.show', items)).toBe('show')
    const [menu] = desktop.callsTo('showContextMenu')[0] as [{ id?: string }[]]
    expect(menu.map(({ id }) => id)).toEqual(['show', undefined, ...many.map(({ id }) => id)])
  })

  test('isn’t shown without valid entries, and returns null when its window closes', async () => {
    const { desktop, window, ask } = createTestHostWithPage({
      onContextMenu: () => new Promise(() => {}),
    })
    expect(await ask('contextMenu.show', [item('a', 'x'.repeat(81)), null, 7])).toBeNull()
    expect(await ask('contextMenu.show', 'no list')).toBeNull()
    expect(desktop.callsTo('showContextMenu')).toEqual([])
    const choice = ask('contextMenu.show', [item('a')])
    window.close()
    expect(await choice).toBeNull()
  })
})
