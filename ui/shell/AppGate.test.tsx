// @vitest-environment jsdom
import { act, cleanup, screen } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AppGate } from './AppGate'
import { openTestWindow } from '../testWindow'

vi.mock('./MainLayout', () => ({ MainLayout: () => 'The main layout' }))

const reset = 'Your save location was reset. Please choose a folder for your images.'
const incomplete = 'Setup was incomplete, so Orvella restarted onboarding.'

let told: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  localStorage.clear()
  told = vi.spyOn(toast, 'error').mockReturnValue('')
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/**
 * Opens a window in which onboarding is complete. The window asks the host for the save folder, and waits until the
 * test calls `names` to answer or `fails` to refuse.
 */
function open({ isStoreBuild = false, downloads = '/home/anna/Downloads' } = {}) {
  let answer: (folder: string | null) => void = () => {}
  let refuse: (error: Error) => void = () => {}
  const asked = new Promise<string | null>((resolve, reject) => {
    answer = resolve
    refuse = reject
  })
  const { store, callsTo } = openTestWindow(<AppGate />, {
    bridge: {
      isStoreBuild,
      settings: {
        get: async () => ({ library: { saveFolderPath: await asked } }) as never,
        updateLibraryPreferences: () => ({}) as never,
      },
      file: { getDownloadsPath: () => downloads },
      window: { onboardingReset: () => undefined },
    },
  })
  const settle = (change: () => void) => act(async () => change())
  return {
    store,
    callsTo,
    names: (folder: string | null) => settle(() => answer(folder)),
    fails: () => settle(() => refuse(new Error('The disk is asleep'))),
  }
}
const isOnboarding = () => screen.queryByText('The main layout') === null

test('a window without a stored save folder waits for the host’s one instead of starting onboarding', async () => {
  const { names, store } = open()
  expect(isOnboarding()).toBe(false)
  await names('/home/anna/Art')
  expect(isOnboarding()).toBe(false)
  expect(store.getState().saveFolderPath.value).toBe('/home/anna/Art')
  expect(told).not.toHaveBeenCalled()
})

test('if the host’s settings can’t be read, onboarding doesn’t start again', async () => {
  const { fails, callsTo } = open()
  await fails()
  expect(isOnboarding()).toBe(false)
  expect(callsTo('window.onboardingReset')).toHaveLength(0)
})

test('onboarding starts again if the host has no save folder', async () => {
  const { names, callsTo } = open()
  await names(null)
  expect(isOnboarding()).toBe(true)
  expect(told).toHaveBeenCalledExactlyOnceWith(incomplete)
  expect(callsTo('window.onboardingReset')).toHaveLength(1)
})

test("a store build doesn't save into its own sandbox", async () => {
  const data = '/Users/anna/Library/Containers/orvella/Data'
  const { names, callsTo, store } = open({ isStoreBuild: true, downloads: `${data}/Downloads` })
  await names(`${data}/Documents`)
  expect(isOnboarding()).toBe(true)
  expect(store.getState().saveFolderPath.value).toBeNull()
  expect(callsTo('settings.updateLibraryPreferences')).toEqual([[{ saveFolderPath: null }]])
  expect(told).toHaveBeenCalledExactlyOnceWith(reset)
})
