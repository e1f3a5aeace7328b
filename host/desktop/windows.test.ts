import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ScriptedWindow } from '../../platform/scripted/window'
import { createTestHost } from '../testHost'
import { createMainWindow } from './windows'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a moment after each page load of the main window, the primary TV becomes the connected one', async () => {
  const host = createTestHost()
  const reconnect = vi.spyOn(host.autoReconnect, 'restoreAutoReconnectFromSettings').mockResolvedValue()
  const window = createMainWindow(host) as ScriptedWindow
  window.finishLoading()
  await vi.advanceTimersByTimeAsync(1499)
  expect(reconnect).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  window.reload()
  await vi.advanceTimersByTimeAsync(1500)
  expect(reconnect.mock.calls).toEqual([[], []])
})

test('a new main window closes the TV connections of the previous one', () => {
  const host = createTestHost()
  createMainWindow(host)
  const earlier = host.windowServices.pool!
  const disconnect = vi.spyOn(earlier, 'disconnectAll')
  createMainWindow(host)
  expect(disconnect).toHaveBeenCalledOnce()
  expect(host.windowServices.pool).not.toBe(earlier)
})
