/*
 * Checks which page hears each kind of push while windows open and one of them reloads. The pages
 * are scripted and record the frames sent to them, so the test compares the decoded names and
 * their order.
 */
import { expect, test } from 'vitest'
import type { ScriptedPage, ScriptedWindow } from '../../platform/scripted/window'
import { decodeFrame } from '../../shared/bridge/wire'
import { createTestHost } from '../testHost'

/**
 * Drops the first element of each decoded frame and keeps the name and the payload, such as
 * `['menu.onQuickUpload', []]`.
 */
const heard = (page: ScriptedPage) => page.sent.map((frame) => decodeFrame(frame).slice(1))

test('events go to their window, and are dropped if it is closed', () => {
  const { desktop, windows, pushes } = createTestHost()
  const open = () => desktop.createWindow({} as ScriptedWindow['options'])
  // No window exists yet. This event must not be kept for later, so the onboarding page's list
  // below starts with `menu.onQuickUpload`.
  pushes.toMainOrOnboardingWindow('menu.onLogOut')

  const onboarding = (windows.onboardingWindow = open())
  const onboardingPage = onboarding.finishLoading()
  pushes.toMainOrOnboardingWindow('menu.onQuickUpload')
  expect(heard(onboardingPage)).toEqual([['menu.onQuickUpload', []]])

  const main = (windows.mainWindow = open())
  // Keeps the page from before the reload, which must not hear the answer meant for it.
  const asking = main.finishLoading()
  main.reload()
  const mainPage = main.page!
  pushes.toMainOrOnboardingWindow('tvTracking.onChange', { updatedAt: 1 })
  pushes.toWindow(onboarding, 'tvDiscovery.onScanProgress', { scanned: 10, total: 254, found: 0 })
  pushes.toAllWindows('assistant.onActivity', { phase: 'status', enabled: true })
  pushes.toAskingPage(asking, 'scenes.onChanged', {})
  pushes.toAskingPage(null, 'scenes.onChanged', {})

  expect(heard(mainPage).map(([name]) => name)).toEqual(['tvTracking.onChange', 'assistant.onActivity'])
  expect(heard(onboardingPage).map(([name]) => name)).toEqual([
    'menu.onQuickUpload',
    'tvDiscovery.onScanProgress',
    'assistant.onActivity',
  ])
  expect(heard(asking)).toEqual([])
})
