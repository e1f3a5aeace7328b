import { describe, expect, test } from 'vitest'
import { createPageHandlers } from '../window/pageHandlers'
import { createTestHostWithPage } from './testHostWindow'

describe('Opening a link or file in another application', () => {
  test.each(['https://example.com/a', 'mailto:a@example.com', 'cursor://x/y', 'VSCODE:mcp/install'])(
    '%s is passed to the system',
    async (url) => {
      const { desktop, ask } = createTestHostWithPage()
      await ask('shell.openExternal', url)
      expect(desktop.callsTo('openExternal')).toEqual([[url]])
    },
  )

  test.each(['file:///etc/passwd', 'javascript:alert(1)', '\\\\server\\share', 'smb://server', '', null])(
    '%s is refused',
    async (url) => {
      const { desktop, ask } = createTestHostWithPage()
      await expect(ask('shell.openExternal', url)).rejects.toThrow("Orvella can't open this kind of link.")
      expect(desktop.callsTo('openExternal')).toEqual([])
    },
  )

  test('links on the screens open only websites', () => {
    const host = createTestHostWithPage()
    const { onOutsideAddress } = createPageHandlers(host)
    for (const url of ['https://example.com/a', 'vscode:mcp/install', 'mailto:a@example.com'])
      onOutsideAddress(url)
    expect(host.desktop.callsTo('openExternal')).toEqual([['https://example.com/a']])
  })

  test('a relative path is refused', async () => {
    const { desktop, ask } = createTestHostWithPage()
    await expect(ask('shell.showItemInFolder', 'a/b.jpg')).rejects.toThrow('Invalid file path')
    expect(desktop.callsTo('showItemInFolder')).toEqual([])
  })
})
