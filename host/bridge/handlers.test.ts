import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { ConfirmOptions } from '../../shared/bridge/application'
import type { PageTraffic } from '../../platform/desktop'
import { grantFor } from '../../platform/scripted/desktop'
import { withoutHandler, withoutStep } from './missing'
import { pageTraffic } from './page'
import { contractNames } from './registry'
import { createAnsweringHost } from './testWindow'

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
})

test('Every member has a handler or stands on the list of those that lack one, never both', () => {
  const { handlers } = createAnsweringHost()
  const unanswered = [...contractNames].filter((name) => !handlers.has(name)).sort()
  const incomplete = withoutStep.map(({ member, step }) => `${member}: ${step}`)
  if (unanswered.length > 0) console.info(`Members without a handler:\n  ${unanswered.join('\n  ')}`)
  if (incomplete.length > 0) console.info(`Members without a step:\n  ${incomplete.join('\n  ')}`)
  expect(unanswered).toEqual([...withoutHandler].sort())
})

test('A member whose service doesn’t exist yet says so, with its name', async () => {
  const { handlers, ask } = createAnsweringHost()
  const open = withoutHandler[0]
  if (open) {
    await expect(ask(open)).rejects.toMatchObject({
      name: 'MemberUnavailableError',
      member: open,
      message: `This part of Orvella isn't available yet: ${open}`,
    })
  }
  await expect(ask('constructor')).rejects.toThrow('No handler for constructor')
  expect(handlers.callSynchronous('no.such', [])).toEqual({ ok: false, error: 'No handler for no.such' })
})

test('A setting that could not be saved is an error, and nothing else has changed', async () => {
  const { storage, desktop, settings, ask } = createAnsweringHost({ loginItem: { openAtLogin: false } })
  vi.spyOn(storage, 'atomicWrite').mockResolvedValue(false)
  const refusal = "Orvella couldn't save your settings. Try again."
  await expect(
    ask('settings.updateTvPreferences', { selectedTVs: [{ ip: '192.168.77.21' }] }),
  ).rejects.toThrow(refusal)
  await expect(ask('startup.updateSettings', { launchAtLogin: true })).rejects.toThrow(refusal)
  expect(desktop.callsTo('setLoginItem')).toEqual([])
  expect((await settings.getSettings()).tv.selectedTVs).toEqual([])
})

test('Start-up settings follow the system’s login item, and take only booleans', async () => {
  const { desktop, ask } = createAnsweringHost({ loginItem: { openAtLogin: true, wasOpenedAtLogin: true } })
  expect(await ask('startup.getSettings')).toEqual({
    launchAtLogin: true,
    startHidden: true,
    wasOpenedAtLogin: true,
    wasOpenedAsHidden: false,
  })
  expect(await ask('startup.updateSettings', { launchAtLogin: true, startHidden: 'no' })).toEqual({
    launchAtLogin: true,
    startHidden: true,
  })
  expect(desktop.callsTo('setLoginItem')).toEqual([[{ openAtLogin: true, openAsHidden: true }]])
})

describe('Dialogs', () => {
  test.each<[string, ConfirmOptions | undefined, number, boolean]>([
    ['OK', undefined, 1, true],
    ['Cancel', {}, 0, false],
    ['Delete', { buttons: ['Delete', 'Keep'], cancelId: 1 }, 0, true],
    ['Keep', { buttons: ['Delete', 'Keep'], cancelId: 1 }, 1, false],
  ])('confirming with "%s"', async (_button, options, response, answer) => {
    const { ask } = createAnsweringHost({ onMessageBox: () => response })
    expect(await ask('dialog.confirm', options)).toBe(answer)
  })

  test('a message stands free when it is asked to', async () => {
    const { desktop, window, ask } = createAnsweringHost()
    await ask('dialog.message', { message: 'Done' })
    await ask('dialog.message', { message: 'Done', attachToWindow: false })
    expect(desktop.callsTo('showMessageBox').map(([, owner]) => owner)).toEqual([window, null])
    expect(desktop.callsTo('showMessageBox')[0]![0]).toMatchObject({ title: 'Orvella', buttons: ['OK'] })
  })
})

describe('The context menu', () => {
  const item = (id: string, label = id) => ({ id, label })

  test('shows what can be read of the first 20 entries', async () => {
    const { desktop, ask } = createAnsweringHost({ onContextMenu: () => 'show' })
    const many = Array.from({ length: 17 }, (_, i) => item(`more-${i}`))
    const items = [item('show'), { type: 'separator' }, item('x'.repeat(65)), ...many, item('too late')]
    expect(await ask('contextMenu.show', items)).toBe('show')
    const [menu] = desktop.callsTo('showContextMenu')[0] as [{ id?: string }[]]
    expect(menu.map(({ id }) => id)).toEqual(['show', undefined, ...many.map(({ id }) => id)])
  })

  test('shows nothing when nothing is left, and ends with its window', async () => {
    const { desktop, window, ask } = createAnsweringHost({ onContextMenu: () => new Promise(() => {}) })
    expect(await ask('contextMenu.show', [item('a', 'x'.repeat(81)), null, 7])).toBeNull()
    expect(await ask('contextMenu.show', 'no list')).toBeNull()
    expect(desktop.callsTo('showContextMenu')).toEqual([])
    const choice = ask('contextMenu.show', [item('a')])
    window.close()
    expect(await choice).toBeNull()
  })
})

describe('Opening outside', () => {
  test.each(['https://example.com/a', 'mailto:a@example.com', 'cursor://x/y', 'VSCODE:mcp/install'])(
    '%s goes to the system',
    async (url) => {
      const { desktop, ask } = createAnsweringHost()
      await ask('shell.openExternal', url)
      expect(desktop.callsTo('openExternal')).toEqual([[url]])
    },
  )

  test.each(['file:///etc/passwd', 'javascript:alert(1)', '\\\\server\\share', 'smb://server', '', null])(
    '%s is refused',
    async (url) => {
      const { desktop, ask } = createAnsweringHost()
      await expect(ask('shell.openExternal', url)).rejects.toThrow("Orvella can't open this kind of link.")
      expect(desktop.callsTo('openExternal')).toEqual([])
    },
  )

  test('a relative path is shown nowhere', async () => {
    const { desktop, ask } = createAnsweringHost()
    await expect(ask('shell.showItemInFolder', 'a/b.jpg')).rejects.toThrow('Invalid file path')
    expect(desktop.callsTo('showItemInFolder')).toEqual([])
  })
})

describe('Pictures from disk', () => {
  function library(script?: Parameters<typeof createAnsweringHost>[0]) {
    const host = createAnsweringHost(script)
    const folder = join(host.desktop.paths.pictures, 'Library')
    mkdirSync(folder)
    const picture = join(folder, '50% #1?.jpg')
    writeFileSync(picture, 'a picture')
    const show = async (path = picture) => {
      let served: string | null = null
      const answer = await pageTraffic(host).onLocalFile(path, async (file) => void (served = file), null)
      return answer?.status ?? served
    }
    return { ...host, folder, picture, show }
  }

  test('are served by their path; a missing one is 404', async () => {
    const { picture, show } = library()
    expect(await show()).toBe(picture)
    expect(await show(`${picture}.gone`)).toBe(404)
  })

  test('are small in a small place, unless we can’t open them', async () => {
    const { folder, picture, ...host } = library()
    const photo = join(folder, 'photo.jpg')
    await sharp({ create: { width: 900, height: 600, channels: 3, background: '#2F6B80' } }).toFile(photo)
    const widths: (number | null)[] = []
    for (const path of [photo, picture]) {
      const serve: Parameters<PageTraffic['onLocalFile']>[1] = async (_file, shrink) => {
        const copy = await shrink!()
        widths.push(copy && (await sharp(copy.bytes).metadata()).width)
      }
      await pageTraffic(host).onLocalFile(path, serve, 300)
    }
    expect(widths).toEqual([300, null])
  })

  test('need a folder grant on the App Store build; a lost one is forgotten, choosing again helps', async () => {
    const { desktop, files, folder, picture, show, ask } = library({
      buildKind: 'mac-app-store',
      platform: 'darwin',
      onOpenDialog: () => [folder],
    })
    expect(await show()).toBe(403)
    await ask('file.selectFolder')
    expect(await show()).toBe(picture)

    desktop.brokenGrants.add(grantFor(folder))
    await expect(ask('file.readAsDataURL', picture)).rejects.toMatchObject({ code: 'LIBRARY_ACCESS_DENIED' })
    expect(await files.getBookmarkEntry(picture)).toBeNull()
    expect(await show()).toBe(403)

    desktop.brokenGrants.clear()
    await ask('file.selectFolder')
    expect(await show()).toBe(picture)
    expect(await ask('file.readAsDataURL', picture)).toMatch(/^data:image\/jpeg;base64,/)
    expect(desktop.accessesHeld).toEqual([])
  })
})

test('A development build proposes a Downloads folder of its own', async () => {
  const { desktop, ask } = createAnsweringHost({}, { developmentMode: true })
  const folder = await ask('file.getDownloadsPath')
  expect(folder).toBe(join(desktop.paths.downloads, 'Orvella Dev'))
  expect(existsSync(folder as string)).toBe(true)
})
