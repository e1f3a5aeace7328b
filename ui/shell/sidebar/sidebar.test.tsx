// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FakeAnswers } from '../../../shared/bridge/fake'
import type { CollectionSummary } from '../../../shared/bridge/library'
import type { AppSettings } from '../../../shared/bridge/settings'
import { userCollectionsApi } from '../../collections/userCollectionsApi'
import { shouldShowWhatsNew } from '../../updates/releases'
import { openTestWindow } from '../../testWindow'
import { WhatsNewCard } from './cards/WhatsNewCard'
import { CollectionSection } from './CollectionSection'
import { TvSections } from './TvSections'
import { readCollapsedSections } from './useSectionCollapsed'

const hall = { ip: '192.168.1.2', deviceKey: 'hall', customName: 'Hall' }
const attic = { ip: '192.168.1.20', deviceKey: 'attic', customName: 'Attic' }

let told: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  localStorage.clear()
  told = vi.spyOn(toast, 'error').mockReturnValue('')
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

async function openTvs(answers: FakeAnswers = {}) {
  const settings = {
    tv: { selectedTVs: [hall, attic], primaryTvKey: null },
    walls: [],
  } as unknown as AppSettings
  const opened = openTestWindow(<TvSections />, {
    at: '/tv/attic/art',
    bridge: {
      settings: { get: () => settings, updateTvPreferences: () => settings, ...answers.settings },
      walls: { getStatus: () => [], ...answers.walls },
      dialog: { confirm: () => true },
    },
  })
  await act(() => opened.store.getActions().tvManagement.loadSelectedTVs())
  const choose = async (tv: string, item: string) => {
    fireEvent.contextMenu(screen.getByRole('link', { name: new RegExp(tv) }))
    await act(async () => fireEvent.click(screen.getByRole('menuitem', { name: item })))
  }
  return { ...opened, choose }
}

test("What's New counts as seen only after a pointer or key event: Orvella may have started hidden", () => {
  openTestWindow(<WhatsNewCard />)
  expect(screen.getByText("What's New")).toBeTruthy()
  expect(shouldShowWhatsNew()).toBe(true)
  fireEvent.pointerMove(document.body)
  expect(shouldShowWhatsNew()).toBe(false)
})

test('removing a TV closes its own screen, but not that of another TV, and doesn’t wait for a slow account', async () => {
  const { choose, place } = await openTvs({ settings: { updateTvPreferences: () => new Promise(() => {}) } })
  await choose('Hall', 'Remove TV')
  expect(screen.queryByText('Hall')).toBeNull()
  expect(place().path).toBe('/tv/attic/art')
  await choose('Attic', 'Remove TV')
  expect(place().path).toBe('/')
})

test('if the host can’t save a new primary TV, the old one is shown again', async () => {
  const { choose, store, callsTo } = await openTvs({
    settings: {
      updateTvPreferences: () => {
        throw new Error('The disk is full')
      },
    },
  })
  await choose('Attic', 'Make Primary')
  expect(callsTo('settings.updateTvPreferences')).toEqual([[{ primaryTvKey: 'attic' }]])
  expect(store.getState().primaryTvKey.value).toBeNull()
  expect(told).toHaveBeenCalledWith('Failed to save primary TV')
})

test('a double click on a star changes only one TV, although its row moves to the top', async () => {
  const { store } = await openTvs()
  await act(async () => fireEvent.click(screen.getByLabelText('Make Attic the primary TV'), { detail: 1 }))
  // The first click has moved Attic to the top, so the second click of the double-click hits the star of Hall.
  await act(async () => fireEvent.click(screen.getByLabelText('Make Hall the primary TV'), { detail: 2 }))
  expect(store.getState().primaryTvKey.value).toBe('attic')
})

test('a double click on "+" beside the walls creates only one wall', async () => {
  const { store } = await openTvs({ settings: { replaceWalls: (walls) => ({ walls }) as AppSettings } })
  const create = screen.getByRole('button', { name: 'Create wall' })
  for (const detail of [1, 2]) await act(async () => fireEvent.click(create, { detail }))
  expect(store.getState().walls.items).toHaveLength(1)
})

test('a single TV is listed even if it belongs to a wall', async () => {
  const { store } = await openTvs()
  const panel = { tvKey: 'hall', x: 0, y: 0, sizeInches: 55, orientation: 'landscape' } as const
  act(() => {
    store.getActions().tvManagement.setSelectedTVs([hall])
    store.getActions().walls.setItems([{ id: 'w', name: 'Stairs', gapCm: 5, bezel: 'gray', panels: [panel] }])
  })
  expect(screen.getAllByRole('link').map((link) => link.textContent)).toEqual(['Hall'])
})

test('a TV is marked as long as it is connected', async () => {
  const { fire } = await openTvs({
    walls: { getStatus: () => [{ tvKey: 'hall', state: 'authorized', orientation: null }] },
  })
  const isConnected = (name: string) => screen.getByRole('link', { name }).className.includes('connected')
  expect([isConnected('Hall'), isConnected('Attic')]).toEqual([true, false])
  act(() => fire('walls.onTvState', { tvKey: 'hall', state: 'disconnected' }))
  expect(isConnected('Hall')).toBe(false)
})

test('while the account can’t be reached, the library’s collections are listed; a retry completes the list', async () => {
  const evening = { id: 'local-1', name: 'Evening', isLocalOnly: true } as CollectionSummary
  const server = vi.spyOn(userCollectionsApi, 'getUserCollections').mockRejectedValue(new Error('Offline'))
  openTestWindow(<CollectionSection />, {
    bridge: { collections: { getSummaries: () => [evening], getDesktopStates: () => ({}) } },
    prepare: (store) => {
      store.getActions().auth.setUser({ id: 'anna' })
      store.getActions().auth.setResolvedSession(true)
    },
  })
  const again = await screen.findByRole('button', { name: "Couldn't load collections. Try again." })
  expect(screen.getByRole('link', { name: /Evening/ })).toBeTruthy()

  server.mockResolvedValue([])
  vi.spyOn(userCollectionsApi, 'createCollection').mockRejectedValue(new Error('Not now'))
  await act(async () => fireEvent.click(again))
  await waitFor(() => expect(screen.queryByText(/Try again/)).toBeNull())
})

test('if the session is refused after a failed load, the sidebar lists the collections of a guest', async () => {
  const evening = { id: 'local-1', name: 'Evening', isLocalOnly: true } as CollectionSummary
  vi.spyOn(userCollectionsApi, 'getUserCollections').mockRejectedValue(new Error('Offline'))
  const { store } = openTestWindow(<CollectionSection />, {
    bridge: {
      collections: { getSummaries: () => [evening], getDesktopStates: () => ({}) },
      auth: { clearSessionUser: () => ({ ok: true }) },
    },
    prepare: (store) => {
      store.getActions().auth.setUser({ id: 'anna' })
      store.getActions().auth.setResolvedSession(true)
    },
  })
  await screen.findByText("Couldn't load collections. Try again.")
  await act(() => store.getActions().auth.forgetUser())
  await waitFor(() => expect(screen.queryByText('Loading collections...')).toBeNull())
  expect(screen.getByRole('link', { name: /Evening/ })).toBeTruthy()
})

test('a new collection gets the focus, so the browser scrolls to it in a long list', async () => {
  vi.spyOn(userCollectionsApi, 'createCollection').mockResolvedValue({ id: 'new', user_id: 'anna' } as never)
  openTestWindow(<CollectionSection />, {
    prepare: (store) => {
      store.getActions().auth.setUser({ id: 'anna' })
      store.getActions().userCollections.setHasLoaded(true)
    },
  })
  fireEvent.click(screen.getByRole('button', { name: 'Create collection' }))
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Zoo' } })
  fireEvent.click(screen.getByRole('button', { name: 'Create' }))
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('link', { name: /Zoo/ })))
})

test('a collapsed section stays collapsed at the next start', async () => {
  await openTvs()
  fireEvent.click(screen.getByRole('button', { name: 'My TVs' }))
  expect(screen.queryByText('Hall')).toBeNull()
  expect(readCollapsedSections()).toEqual(new Set(['tvs']))
  localStorage.setItem('sidebar.collapsedSections', '"tvs"')
  expect(readCollapsedSections()).toEqual(new Set())
})
