import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ScriptedWindow } from '../../platform/scripted/window'
import { createTestHost } from '../testHost'
import { createMainWindow } from './applicationWindows'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const pass = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * 60_000)

function closedWindow() {
  const host = createTestHost()
  const window = createMainWindow(host) as ScriptedWindow
  window.finishLoading()
  window.close()
  return { host, window }
}

test('an hour after the window was closed, its page ends, and is loaded again for a request', async () => {
  const { host, window } = closedWindow()
  await pass(59)
  expect(window.page).not.toBeNull()
  await pass(2)
  expect(window.page).toBeNull()
  const asked = host.mainWindowRequests.ask('listTvs')
  expect(window.page?.sent).toHaveLength(1)
  host.mainWindowRequests.receiveAnswer(1, { result: [] })
  await asked
  await pass(4)
  expect(window.page).not.toBeNull()
  await pass(2)
  expect(window.page).toBeNull()
})

test('a page that is answering a request, or whose window was opened again, stays', async () => {
  const { host, window } = closedWindow()
  await pass(58)
  host.mainWindowRequests.ask('addArt', {}, { timeoutMs: 3_600_000 }).catch(() => {})
  await pass(20)
  expect(window.page).not.toBeNull()
  host.mainWindowRequests.receiveAnswer(1, { result: [] })
  window.show()
  await pass(120)
  expect(window.page).not.toBeNull()
})

test('the page stays until the user has answered its question about an update', async () => {
  const { host, window } = closedWindow()
  await host.tray.createTray(host)
  await pass(61)
  const menu = await host.desktop.tray!.openMenu()
  menu.find(({ label }) => label?.includes('Check for Updates'))!.click!()
  await pass(60)
  expect(window.page).not.toBeNull()
  host.mainWindowRequests.receiveAnswer(1, { result: null })
  await pass(2)
  expect(window.page).toBeNull()
})

test('for a user who is signed in, the page is loaded every few hours, so that the sign-in stays valid', async () => {
  const { host, window } = closedWindow()
  host.account.setSession({ id: 'anna', email: null }, null)
  await pass(61)
  const loaded = vi.fn()
  window.on('load-finished', loaded)
  await pass(24 * 60)
  expect(loaded.mock.calls.length).toBeGreaterThanOrEqual(7)
  expect(window.page).toBeNull()
})
