import { afterEach, expect, it, vi } from 'vitest'
import type { ScriptedWindow } from '../../platform/scripted/window'
import { answerLocalStorageReads } from '../../shared/bridge/pageStorage'
import { decodeFrame } from '../../shared/bridge/wire'
import { PageStorage } from '../window/pageStorage'
import { createTestHost } from '../testHost'
import { StartupTvPreferences } from './startupTvPreferences'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** A host whose page has `stored` in its local storage. */
function startWith(stored: Record<string, string>) {
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored[key] ?? null })
  const { desktop, windows, settings } = createTestHost()
  const window = desktop.createWindow({} as ScriptedWindow['options'])
  windows.mainWindow = window
  const storage = new PageStorage()
  const page = window.finishLoading()
  vi.spyOn(page, 'send').mockImplementation((frame) => {
    const message = decodeFrame(frame)
    answerLocalStorageReads({
      listen: (_, answer) => (answer(...(message[2] as unknown[])), () => {}),
      tell: (_, args) => storage.receiveAnswer(...(args as Parameters<PageStorage['receiveAnswer']>)),
      ask: () => Promise.reject(new Error('Not asked here')),
      askBlocking: () => null,
      removeListeners: () => {},
    })
  })
  return { settings, page, startup: new StartupTvPreferences(settings, windows, storage) }
}

const copy = {
  selectedTVs: JSON.stringify([{ ip: '10.0.0.1' }, { ip: '10.0.0.2' }]),
  primaryTvIp: '"10.0.0.2"',
}

it('TVs that only the page’s local storage has are copied into the settings', async () => {
  const { settings, startup } = startWith(copy)
  expect(await startup.getStartupTvPreferences()).toMatchObject({ primaryTvIp: '10.0.0.2' })
  expect(settings.current().tv.selectedTVs.map(({ deviceKey }) => deviceKey)).toEqual([
    'manual:10.0.0.1',
    'manual:10.0.0.2',
  ])
})

it('the page isn’t asked when the settings have TVs, and a broken copy changes nothing', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { settings, startup, page } = startWith({ ...copy, primaryTvIp: 'no JSON' })
  expect((await startup.getStartupTvPreferences()).selectedTVs).toEqual([])
  await settings.updateTvPreferences({ selectedTVs: [{ ip: '10.0.0.9' }] })
  expect((await startup.getStartupTvPreferences()).selectedTVs).toHaveLength(1)
  expect(page.send).toHaveBeenCalledOnce()
})
