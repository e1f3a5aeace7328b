import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ScriptedWindow } from '../../platform/scripted/window'
import { createTestHost } from '../testHost'
import { createMainWindow } from './applicationWindows'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a moment after each page load of the main window, the primary TV becomes the connected one', async () => {
  const host = createTestHost()
  const reconnect = vi.spyOn(host.startupTvChoice, 'selectPrimaryTvAndWakeItOnce').mockResolvedValue()
  const window = createMainWindow(host) as ScriptedWindow
  window.finishLoading()
  await vi.advanceTimersByTimeAsync(1499)
  expect(reconnect).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  window.reload()
  await vi.advanceTimersByTimeAsync(1500)
  expect(reconnect.mock.calls).toEqual([[], []])
})

test('the saved TVs are connected from the first main window on, and a new window changes no connection', async () => {
  const host = createTestHost()
  await host.settings.updateTvPreferences({ selectedTVs: [{ ip: '192.168.77.21', deviceKey: 'hall' }] })
  expect(host.pool.status()).toEqual([])
  createMainWindow(host)
  const reset = vi.spyOn(host.pool, 'disconnectAll')
  createMainWindow(host)
  expect(host.pool.status()).toMatchObject([{ tvKey: 'hall' }])
  expect(host.pool.diagnostics()).toMatchObject([{ drops: 0 }])
  expect(reset).not.toHaveBeenCalled()
  host.pool.disconnectAll()
})
