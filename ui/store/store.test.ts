// @vitest-environment jsdom
import toast from 'react-hot-toast'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../shared/bridge/fake'
import type { AppSettings, PicturePreferences, SavedTv, Wall } from '../../shared/bridge/settings'
import { installTestBridge } from '../bridge'
import { jsonStorage } from '../window/jsonStorage'
import type { WindowTv } from '../window/savedTvs'
import { createAppStore } from '../appStore'
import { isSameTv } from '../../shared/tvKeys'
import { copyOldSettingsToHost } from './copyOldSettingsToHost'

const frame = (ip: string, more: Partial<WindowTv> = {}): WindowTv => ({ ip, name: `Frame ${ip}`, ...more })
const wall = (id: string): Wall => ({ id, name: id, gapCm: 8, bezel: 'gray', panels: [] })

/**
 * Installs a fake host that stores settings. If the test sets `fails.get` or `fails.save`, the host can't read or save
 * them.
 */
function host(tv: Partial<AppSettings['tv']> = {}, walls: Wall[] = []) {
  const saved = {
    tv: { selectedTVs: [], primaryTvKey: null, autoReconnectEnabled: false, ...tv } as AppSettings['tv'],
    library: { saveFolderPath: null as string | null },
    pictures: { orientationMode: 'landscape', saveLocallyEnabled: true } as PicturePreferences,
    walls,
  }
  const fails = { get: false, save: false }
  const answer = () => structuredClone(saved) as unknown as AppSettings
  const settings: FakeAnswers['settings'] = {
    get() {
      if (fails.get) throw new Error('The disk is asleep')
      return answer()
    },
    updateTvPreferences({ selectedTVs = [], ...others }, seen = []) {
      if (fails.save) throw new Error("Orvella couldn't save your settings. Try again.")
      const unseen = saved.tv.selectedTVs.filter((tv) => !seen.some((other) => isSameTv(tv, other)))
      Object.assign(saved.tv, structuredClone({ selectedTVs: [...unseen, ...selectedTVs], ...others }))
      return answer()
    },
    updatePicturePreferences(patch) {
      if (fails.save) throw new Error("Orvella couldn't save your settings. Try again.")
      Object.assign(saved.pictures, patch)
      return answer()
    },
    updateLibraryPreferences({ saveFolderPath }) {
      saved.library = { saveFolderPath: saveFolderPath! }
      return answer()
    },
    replaceWalls(items = [], seen = []) {
      if (fails.save) throw new Error("Orvella couldn't save your settings. Try again.")
      const unseen = saved.walls.filter(({ id }) => !seen.some((wall) => wall.id === id))
      saved.walls = structuredClone([...unseen, ...items])
      return answer()
    },
  }
  const fake = createFakeBridge({ settings })
  installTestBridge(fake.bridge)
  return { saved, fails, ...fake }
}

const start = () => {
  const store = createAppStore()
  return { state: store.getState, actions: store.getActions() }
}

beforeEach(() => {
  localStorage.clear()
  vi.restoreAllMocks()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  host()
})

test('a setting for pictures is saved on the host, and changes back if that fails', async () => {
  const { saved, fails } = host()
  const { state, actions } = start()
  const told = vi.spyOn(toast, 'error')
  actions.orientationMode.save('portrait')
  expect(state().orientationMode.value).toBe('portrait')
  expect(saved.pictures.orientationMode).toBe('portrait')
  fails.save = true
  actions.orientationMode.save('landscape')
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce())
  expect(state().orientationMode.value).toBe('portrait')
})

test('the window gets its TVs from the host', async () => {
  host({
    selectedTVs: [frame('10.0.0.1')] as SavedTv[],
    primaryTvKey: 'manual:10.0.0.1',
    autoReconnectEnabled: true,
  })
  const { state, actions } = start()
  await actions.tvManagement.loadSelectedTVs()
  expect(state().tvManagement).toMatchObject({
    isLoaded: true,
    selectedTVs: [{ deviceKey: 'manual:10.0.0.1' }],
  })
  expect(state().primaryTvKey.value).toBe('manual:10.0.0.1')
  expect(state().autoReconnectEnabled.value).toBe(true)
})

test('settings that an earlier version’s page has stored move to the host', async () => {
  const page = {
    selectedTVs: [frame('10.0.0.1'), frame('10.0.0.2', { orientationOverride: 'portrait' })],
    primaryTvKey: 'manual:10.0.0.2',
    autoReconnectEnabled: true,
    saveFolderPath: '/home/anna/Art',
    orientation: 'portrait',
    saveLocallyEnabled: false,
  }
  for (const [key, value] of Object.entries(page)) jsonStorage.set(key, value)
  const { saved, fails } = host()
  const store = createAppStore()

  fails.get = true
  await copyOldSettingsToHost(store)
  fails.get = false
  await copyOldSettingsToHost(store)
  expect(saved).toMatchObject({
    tv: {
      selectedTVs: [{ ip: '10.0.0.1' }, { ip: '10.0.0.2', orientation: 'portrait' }],
      primaryTvKey: 'manual:10.0.0.2',
      autoReconnectEnabled: true,
    },
    library: { saveFolderPath: '/home/anna/Art' },
    pictures: { orientationMode: 'portrait', saveLocallyEnabled: false },
  })
  expect(store.getState().orientationMode.value).toBe('portrait')
  // The page keeps its entries, because the user may go back to the earlier version.
  for (const [key, value] of Object.entries(page)) expect(jsonStorage.get(key, null)).toEqual(value)
})

test('the host keeps its own TVs, and only gets the orientations that the user had chosen in the page', async () => {
  jsonStorage.set('selectedTVs', [
    frame('10.0.0.1', { orientationOverride: 'portrait', customName: 'Old name' }),
    frame('10.0.0.2'),
  ])
  jsonStorage.set('saveFolderPath', '/old')
  const { saved } = host({ selectedTVs: [frame('10.0.0.1', { customName: null })] as SavedTv[] })
  saved.library.saveFolderPath = '/home/anna/Art'
  await copyOldSettingsToHost(createAppStore())
  expect(saved.tv.selectedTVs).toMatchObject([
    { customName: null, orientation: 'portrait', orientationOverride: 'portrait' },
  ])
  expect(saved.tv.selectedTVs).toHaveLength(1)
  expect(saved.library.saveFolderPath).toBe('/home/anna/Art')
})

test('a TV that gets a new name keeps the orientation that it has reported meanwhile', async () => {
  const { saved } = host({ selectedTVs: [frame('10.0.0.1', { orientation: 'landscape' })] as SavedTv[] })
  const { state, actions } = start()
  await actions.tvManagement.loadSelectedTVs()
  const shown = state().tvManagement.selectedTVs[0]!
  saved.tv.selectedTVs = [frame('10.0.0.1', { orientation: 'portrait' })] as never
  await actions.tvManagement.saveSelectedTV({ ...shown, customName: 'Salon' })
  expect(saved.tv.selectedTVs).toMatchObject([{ customName: 'Salon', orientation: 'portrait' }])
})

test('the primary TV stays primary when its IP address changes, and there is none after it was removed', async () => {
  const tv = frame('10.0.0.1', { deviceKey: 'uuid:1' })
  const { saved } = host({
    selectedTVs: [tv] as SavedTv[],
    primaryTvKey: 'uuid:1',
    autoReconnectEnabled: true,
  })
  const { state, actions } = start()

  await actions.tvManagement.saveSelectedTV({ ...tv, ip: '10.0.0.9' })
  expect(state().tvManagement.selectedTVs).toHaveLength(1)
  expect(state().primaryTvKey.value).toBe('uuid:1')
  expect(saved.tv).toMatchObject({ selectedTVs: [{ ip: '10.0.0.9' }], primaryTvKey: 'uuid:1' })

  await actions.tvManagement.removeSelectedTVFromStorage({ ...tv, ip: '10.0.0.9' })
  expect(saved.tv).toEqual({ selectedTVs: [], primaryTvKey: null, autoReconnectEnabled: false })
  expect(state().autoReconnectEnabled.value).toBe(false)
})

test('a TV that is added before the saved ones were read doesn’t replace them', async () => {
  const { saved, fails } = host({
    selectedTVs: [frame('10.0.0.1')] as SavedTv[],
    primaryTvKey: 'manual:10.0.0.1',
  })
  const { actions } = start()
  fails.get = true
  await actions.tvManagement.saveSelectedTV(frame('10.0.0.2'))
  expect(saved.tv.selectedTVs.map(({ ip }) => ip)).toEqual(['10.0.0.1', '10.0.0.2'])
  expect(saved.tv.primaryTvKey).toBe('manual:10.0.0.1')
})

test('a TV that another computer has added stays when one is renamed here', async () => {
  const { saved } = host({ selectedTVs: [frame('10.0.0.1')] as SavedTv[] })
  const { actions } = start()
  await actions.tvManagement.loadSelectedTVs()
  saved.tv.selectedTVs.push(frame('10.0.0.2') as SavedTv)
  await actions.tvManagement.saveSelectedTV(frame('10.0.0.1', { customName: 'Salon' }))
  expect(saved.tv.selectedTVs).toMatchObject([{ customName: 'Salon' }, { ip: '10.0.0.2' }])
})

test('if the TVs can’t be saved, the old list is shown again, with an error message', async () => {
  const { fails } = host({ selectedTVs: [frame('10.0.0.1')] as SavedTv[], primaryTvKey: 'manual:10.0.0.1' })
  const { state, actions } = start()
  const told = vi.spyOn(toast, 'error')
  fails.save = true
  await actions.tvManagement.saveSelectedTV(frame('10.0.0.2'))
  await actions.tvManagement.removeSelectedTVFromStorage(frame('10.0.0.1'))
  expect(state().tvManagement.selectedTVs.map(({ ip }) => ip)).toEqual(['10.0.0.1'])
  expect(state().primaryTvKey.value).toBe('manual:10.0.0.1')
  expect(told.mock.calls.map(([text]) => text)).toEqual(
    Array(2).fill("Orvella couldn't save your settings. Try again."),
  )
})

test('a change that is made while the host answers isn’t overwritten by the answer', async () => {
  host({ primaryTvKey: 'manual:10.0.0.1' })
  const { state, actions } = start()
  const loading = actions.tvManagement.loadSelectedTVs()
  actions.primaryTvKey.set('10.0.0.2')
  await loading
  expect(state().primaryTvKey.value).toBe('10.0.0.2')
})

test('after a failed read, a new wall is added to the host’s walls and doesn’t replace them', async () => {
  const { saved, fails } = host({}, [wall('hall'), wall('kitchen')])
  const { state, actions } = start()
  fails.get = true
  await actions.walls.load()
  await actions.walls.save([wall('new')])
  expect(saved.walls.map(({ id }) => id)).toEqual(['hall', 'kitchen', 'new'])
  expect(state().walls.items).toEqual(saved.walls)

  await actions.walls.save([wall('new')])
  expect(saved.walls.map(({ id }) => id)).toEqual(['new'])
  await actions.walls.load()
  expect(state().walls.items).toHaveLength(1)
})

test("a wall that couldn't be saved is saved with the next change, and a phone's new wall stays", async () => {
  const { saved, fails } = host({}, [wall('hall'), wall('kitchen')])
  const { state, actions } = start()
  await actions.walls.load()
  saved.walls.push(wall('phone'))
  fails.save = true
  await actions.walls.save([...state().walls.items, wall('new')])
  expect(console.error).toHaveBeenLastCalledWith('Failed to save walls:', expect.any(Error))
  fails.save = false
  await actions.walls.save(state().walls.items.filter(({ id }) => id !== 'hall'))
  expect(saved.walls.map(({ id }) => id).sort()).toEqual(['kitchen', 'new', 'phone'])
  expect(state().walls.items).toEqual(saved.walls)
})

test('the host’s flag decides whether onboarding is finished, and a reset also changes the flag', async () => {
  const { callsTo } = host()
  const { state, actions } = start()
  expect(state().onboarding.completed).toBe(true)
  await actions.onboarding.reset()
  expect(state().onboarding.completed).toBe(false)
  expect(callsTo('window.onboardingReset')).toHaveLength(1)
})
