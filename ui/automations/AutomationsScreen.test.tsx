// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { Automation } from '../../shared/bridge/automations'
import type { Scene } from '../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../shared/bridge/settings'
import { Toaster } from '../parts/Toaster'
import { openTestWindow } from '../testWindow'
import { AutomationsScreen } from './AutomationsScreen'
import { replaceArtworkInAutomations } from './replaceArtworkInAutomations'
import { testCollection } from '../collections/testCollection'

afterEach(cleanup)

const dim = (name: string) =>
  ({
    id: name,
    name,
    enabled: true,
    runType: 'manual',
    action: { type: 'set-brightness', params: { value: 2 } },
  }) as Automation

test('when one of two running automations ends, the other one is still shown as running', async () => {
  const ending = new Map<string, () => void>()
  openTestWindow(<AutomationsScreen />, {
    bridge: {
      collections: { getSummaries: () => [] },
      scheduler: {
        getSchedules: () => [dim('Evening'), dim('Night')],
        runNow: (id) => new Promise((resolve) => ending.set(id, () => resolve(undefined as never))),
      },
    },
    prepare: (store) => store.getActions().auth.setResolvedSession(true),
  })
  const cardOf = (name: string) => screen.getByText(name).closest('article')!
  await screen.findByText('Evening')
  for (const name of ['Evening', 'Night']) {
    fireEvent.click(within(cardOf(name)).getByLabelText('Automation actions'))
    fireEvent.click(await screen.findByText('Run Now'))
  }
  await act(async () => ending.get('Evening')!())
  expect(within(cardOf('Evening')).queryByText('Running...')).toBeNull()
  expect(within(cardOf('Night')).getByText('Running...')).toBeTruthy()
})

test('an automation that clears the TV asks before "Run Now", and cards say what is wrong or has changed', async () => {
  const confirm = vi.fn(() => false)
  const runNow = vi.fn()
  const sync = { type: 'sync-collection', params: { collectionId: '7', clearExisting: true } }
  const random = {
    type: 'display-random-artwork',
    params: { collectionIds: ['7'], collectionNames: ['Old'] },
  }
  const automations = [
    { ...dim('Clears'), action: { type: 'sequence', params: { steps: [sync] } } },
    { ...dim('Everywhere'), action: { ...sync, params: { ...sync.params, target: { kind: 'all' } } } },
    { ...dim('Away'), targetType: 'specific-tv', targetDeviceKey: 'gone', targetTvName: 'Den' },
    { ...dim('Renamed'), action: random },
    {
      ...dim('Failed'),
      lastRunStatus: 'failed',
      lastError: 'Transfer to 10.0.0.1:4000 failed: read; Upload timeout; Add the photo again.',
    },
  ] as Automation[]
  openTestWindow(<AutomationsScreen />, {
    bridge: {
      collections: { getSummaries: () => [{ id: '7', name: 'New' }] as never },
      dialog: { confirm },
      scheduler: { getSchedules: () => automations, runNow },
    },
    prepare: (store) => store.getActions().auth.setResolvedSession(true),
  })
  const card = async (name: string) => within((await screen.findByText(name)).closest('article')!)
  fireEvent.click((await card('Clears')).getByLabelText('Automation actions'))
  fireEvent.click(await screen.findByText('Run Now'))
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce())
  expect(runNow).not.toHaveBeenCalled()
  expect((await card('Everywhere')).getByText(/only be synced to one TV/)).toBeTruthy()
  expect((await card('Away')).getByText(/Den was removed/)).toBeTruthy()
  expect(
    (await card('Failed')).getByText("The TV didn't take the picture. Add the photo again."),
  ).toBeTruthy()
  expect(await (await card('Renamed')).findByText('Random artwork from New')).toBeTruthy()
})

test('cards say at once which automations need a deleted wall, scene or collection', async () => {
  const showScene = { type: 'show-scene', params: { sceneId: 's' } }
  const random = (picture: object) => ({
    type: 'display-random-artwork',
    params: { collectionIds: ['7'], imagePool: [picture] },
  })
  const wall = { kind: 'wall', wallId: 'w' }
  const actions = {
    'On a wall': { type: 'set-brightness', params: { value: 2, target: wall } },
    'Two steps': { type: 'sequence', params: { steps: [dim('').action, showScene] } },
    Sync: { type: 'sync-collection', params: { collectionId: '7' } },
    'Own photos': random({ localPath: '/a.jpg' }),
    'From the web': random({ urls: { full: 'https://museum.example/a.jpg' } }),
  }
  const never = new Promise<never>(() => {})
  let scenes: Scene[] | Promise<never> = never
  const { store, fire } = openTestWindow(<AutomationsScreen />, {
    bridge: {
      // Never answers, because the test puts the collections into the store itself.
      collections: { getSummaries: () => never },
      scenes: { list: () => scenes },
      scheduler: {
        getSchedules: () =>
          Object.entries(actions).map(([name, action]) => ({ ...dim(name), action }) as Automation),
      },
    },
    prepare: (store) => store.getActions().auth.setResolvedSession(true),
  })
  const { walls, userCollections } = store.getActions()
  const missing = () =>
    screen
      .queryAllByText(/no longer available/)
      .map((text) => [text.closest('article')!.querySelector('h3')!.textContent, text.textContent])
  await screen.findByText('Sync')
  expect(missing()).toEqual([])

  const seas = testCollection({ id: '7', name: 'Seas' })
  await act(async () => {
    scenes = [{ id: 's', items: [] } as unknown as Scene]
    fire('scenes.onChanged', {})
    walls.setItems([{ id: 'w' } as Wall])
    userCollections.setCollections([seas])
    userCollections.setHasLoaded(true)
  })
  expect(missing()).toEqual([])

  // Another computer has deleted the collection, but this one still has its photos.
  await act(async () => userCollections.setCollections([{ ...seas, missingFromAccount: 'deleted' }]))
  expect(missing()).toEqual([['Sync', 'Its collection is no longer available. Choose another one.']])

  await act(async () => {
    scenes = []
    fire('scenes.onChanged', {})
    walls.setItems([])
    userCollections.setCollections([])
  })
  expect(missing()).toEqual([
    ['On a wall', 'Its wall is no longer available. Choose another one.'],
    ['Two steps', 'Its scene is no longer available. Choose another one.'],
    ['Sync', 'Its collection is no longer available. Choose another one.'],
    ['Own photos', 'Its collection is no longer available. Choose another one.'],
  ])
})

test('collections that the window hides after a sign-out aren’t called unavailable', async () => {
  const ownPhotos = {
    type: 'display-random-artwork',
    params: { collectionIds: ['7'], imagePool: [{ localPath: '/a.jpg' }] },
  }
  const sync = { type: 'sync-collection', params: { collectionId: '8' } }
  const automations = [
    { ...dim('Own photos'), action: ownPhotos },
    { ...dim('Sync'), action: sync },
  ] as Automation[]
  const { store } = openTestWindow(<AutomationsScreen />, {
    bridge: {
      collections: { getSummaries: () => [{ id: '7', name: 'Seas', userId: 'ada' }] as never },
      scheduler: { getSchedules: () => automations },
    },
    prepare: (store) => store.getActions().auth.setResolvedSession(true),
  })
  const missing = () =>
    screen.queryAllByText(/no longer available/).map((text) => text.closest('article')!.textContent)
  await vi.waitFor(() => expect(missing()).toEqual([expect.stringContaining('Sync')]))
  // The account has ended the session. The user's automations continue.
  await act(async () => store.getActions().auth.setEndedUser({ id: 'ada' } as never))
  expect(missing()).toEqual([])
})

test('"Run Now" during a run says that the automation is already running', async () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  const shown = (
    <>
      <AutomationsScreen />
      <Toaster />
    </>
  )
  openTestWindow(shown, {
    bridge: {
      collections: { getSummaries: () => [] },
      scheduler: {
        getSchedules: () => [dim('Evening')],
        runNow: () => ({ ok: false, skipped: true, reason: 'already-running' }),
      },
    },
    prepare: (store) => store.getActions().auth.setResolvedSession(true),
  })
  fireEvent.click(await screen.findByLabelText('Automation actions'))
  fireEvent.click(await screen.findByText('Run Now'))
  expect(await screen.findByText('This automation is already running')).toBeTruthy()
})

test('an automation shows the new version of its collage, in the step that has it', async () => {
  const collage = (assetId: string) => ({
    assetId,
    original: null,
    localPath: `/${assetId}.jpg`,
    isLocal: true,
    title: assetId,
  })
  const show = (assetId: string) => ({
    type: 'display-specific-artwork',
    params: { collectionId: '7', artwork: collage(assetId) },
  })
  const steps = [show('other'), show('old')]
  const target = { kind: 'all' }
  const sequence = { ...dim('Both'), action: { type: 'sequence', params: { steps, target } } }
  const update = vi.fn((_id: string, _changes: Partial<Automation>) => dim('Both'))
  const getSchedules = () => [dim('Evening'), sequence as unknown as Automation]
  openTestWindow(<></>, { bridge: { scheduler: { getSchedules, update } } })
  await replaceArtworkInAutomations(collage('old'), { ...collage('new'), collectionId: '7' })
  expect(update.mock.calls).toMatchObject([
    [
      'Both',
      { action: { params: { target, steps: [steps[0], { params: { artwork: { assetId: 'new' } } }] } } },
    ],
  ])
})

test('a user without a TV is told to add one before choosing a primary TV', async () => {
  const { store } = openTestWindow(<AutomationsScreen />, {
    prepare: (store) => store.getActions().auth.setResolvedSession(true),
  })
  await screen.findByText(/^Choose a primary TV in the TV details screen/)
  expect(screen.getByText(/^First add a TV/)).toBeTruthy()
  act(() => store.getActions().tvManagement.setSelectedTVs([{ ip: '192.168.77.21', deviceKey: 'hall' }]))
  expect(screen.queryByText(/^First add a TV/)).toBeNull()
  expect(screen.getByText(/^Choose a primary TV in the TV details screen/)).toBeTruthy()
})

test('the wizard names the TV from which an automation picks art, also if it isn’t the primary one', async () => {
  const automation = {
    ...dim('Attic art'),
    action: { type: 'display-random-artwork', params: { randomSource: 'tv-tracking' } },
    targetType: 'specific-tv',
    targetDeviceKey: 'attic',
  } as unknown as Automation
  const { store } = openTestWindow(<AutomationsScreen />, {
    bridge: { scheduler: { getSchedules: () => [automation] } },
    prepare: (store) => store.getActions().auth.setResolvedSession(true),
  })
  const attic = { ip: '192.168.77.22', deviceKey: 'attic', name: 'Attic' }
  act(() => store.getActions().tvManagement.setSelectedTVs([attic]))
  fireEvent.click(await screen.findByText('Attic art'))
  expect(await screen.findByText(/^Pick a random image directly from Attic/)).toBeTruthy()
})
