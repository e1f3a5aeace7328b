// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ActiveTvSync, CollectionSyncProgress } from '../../../../shared/bridge/library'
import { runCollectionSyncOrShowError } from '../../../collections/sync/runCollectionSyncOrShowError'
import { useStoreState } from '../../../appStore'
import { Toaster } from '../../../parts/Toaster'
import { openTestWindow } from '../../../testWindow'
import { SyncCard } from './SyncCard'
import { testCollection } from '../../../collections/testCollection'

const run = { collectionId: 'c', tvKey: 'hall', tvName: 'Hall', uploadTotalItems: 10 }
const ended = (state: CollectionSyncProgress['state'], more = {}) =>
  ({ ...run, phase: 'complete', state, ...more }) as CollectionSyncProgress

const told: string[] = []
beforeEach(() => {
  told.length = 0
  const note = (message: unknown) => String(told.push(String(message)))
  vi.spyOn(toast, 'error').mockImplementation(note)
  vi.spyOn(toast, 'success').mockImplementation(note)
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/** Creates the card anew when the user signs out, like the real sidebar. */
function Sidebar() {
  return <SyncCard key={useStoreState(({ auth }) => auth.user?.id)} />
}

/**
 * Opens the card with a fake host and one collection. `hear` gives the window an event about a sync. `refuse` makes the
 * last request to start a sync fail.
 */
function open() {
  let refuse = (_error: Error) => {}
  const opened = openTestWindow(<Sidebar />, {
    bridge: {
      collections: {
        applyCollectionToConnectedTv: () => new Promise((_, reject) => (refuse = reject)),
        cancelCollectionTvSync: () => ({ ok: true, running: true }),
        dismissTvSync: () => undefined,
      },
    },
    prepare: (store) => {
      store.getActions().auth.setUser({ id: 'anna' } as never)
      store.getActions().userCollections.setCollections([testCollection({ id: 'c', name: 'Evening' })])
    },
  })
  const { updateFromProgress } = opened.store.getActions().collectionSync
  const hear = (event: CollectionSyncProgress) => act(async () => updateFromProgress(event))
  return {
    ...opened,
    hear,
    refuse: (reason = 'The TV is gone') => act(async () => refuse(new Error(reason))),
  }
}
const resume = () => act(async () => fireEvent.click(screen.getByRole('button', { name: 'Resume Sync' })))

test('if the host reports the end of a run and then its request fails, the user gets only the first message', async () => {
  const { hear, refuse } = open()
  await hear(ended('interrupted', { uploadedCount: 5 }))
  await resume()
  expect(screen.getByText("Checking what's already on the TV…")).toBeTruthy()
  told.length = 0
  await hear(ended('failed', { uploadedCount: 8, failedCount: 2, lastError: 'The TV is gone.' }))
  await refuse()
  expect(told).toEqual(['2 images failed to sync to Hall (8 uploaded). The TV is gone.'])
  expect(screen.getByText('8 uploaded · 2 failed')).toBeTruthy()
})

test.each([
  ['that couldn’t start', null, 'The TV is gone'],
  ['that was aborted before it stored anything', 'The TV is full.', 'The TV is full.'],
])('a run %s can be tried again', async (_, reason, message) => {
  const { hear, refuse } = open()
  await hear(ended('failed', { uploadedCount: 5 }))
  await resume()
  told.length = 0
  if (reason) await hear(ended('aborted', { lastError: reason }))
  await refuse()
  expect(told).toEqual([message])
  expect(screen.getByText('5 uploaded')).toBeTruthy()
  expect(screen.getByRole('button', { name: 'Resume Sync' })).toBeTruthy()
})

test('if resuming fails without a reason, the message says that resuming has failed', async () => {
  const { hear, refuse } = open()
  await hear(ended('interrupted', { uploadedCount: 5 }))
  await resume()
  told.length = 0
  await refuse('')
  expect(told).toEqual(['Failed to resume collection sync'])
})

test('a sync that stopped before the start is only shown by its card, without another message', async () => {
  const { hear } = open()
  await hear(ended('failed', { failedCount: 1, lastError: 'The TV is gone.' }))
  expect(screen.getByText('The TV is gone.')).toBeTruthy()
  expect(told).toEqual([])
})

test('if a second sync is refused, the card shows the first one again', async () => {
  const { hear, refuse, store } = open()
  await hear({ ...run, phase: 'upload', currentItem: 1 } as CollectionSyncProgress)
  store.getActions().userCollections.addCollection(testCollection({ id: 'd', name: 'Morning' }))
  act(() => void runCollectionSyncOrShowError({ collectionId: 'd', tvKey: 'hall' }, store))
  await refuse()
  expect(told).toEqual(['The TV is gone'])
  expect(screen.getByText('Syncing to Hall')).toBeTruthy()
})

test('a sync is continued on its own TV, even if another one is open', async () => {
  const { hear, callsTo } = open()
  await hear(ended('failed', { failedCount: 1 }))
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Retry Failed' })))
  expect(callsTo('collections.applyCollectionToConnectedTv')).toMatchObject([
    [{ tvKey: 'hall', resume: true }],
  ])
})

test('the card of a finished sync disappears after a while, unless another sync has started', async () => {
  vi.useFakeTimers()
  const { hear, store } = open()
  const next = { ...run, phase: 'upload', currentItem: 1 } as CollectionSyncProgress
  await hear(ended('completed', { uploadedCount: 10 }))
  await act(() => vi.advanceTimersByTimeAsync(2000))
  await hear(next)
  await act(() => vi.advanceTimersByTimeAsync(2000))
  expect(screen.getByText('Syncing to Hall')).toBeTruthy()
  await hear(ended('completed', { uploadedCount: 10 }))
  await act(() => vi.advanceTimersByTimeAsync(2600))
  expect(store.getState().collectionSync.active).toBeNull()
})

test('a sync is stopped on its own TV, and a sync that ends at once leaves only the message about its end', async () => {
  render(<Toaster />)
  const { hear, callsTo } = open()
  await hear({ ...run, phase: 'prepare', totalItems: 10 })
  fireEvent.click(screen.getByRole('button', { name: 'Stop sync' }))
  fireEvent.click(screen.getByRole('button', { name: 'Stop Sync' }))
  screen.getByText('Stopping sync after the current image finishes.')
  await hear(ended('cancelled'))
  expect(callsTo('collections.cancelCollectionTvSync')).toEqual([[{ collectionId: 'c', tvKey: 'hall' }]])
  expect(screen.getByRole('status').textContent).toBe('Sync stopped before anything was uploaded.')
})

test('signing out removes the card of a stopped sync, but a running one continues to its end', async () => {
  const { hear, store } = open()
  const { setUser } = store.getActions().auth
  const signIn = () => act(async () => setUser({ id: 'anna' } as never))
  const signOut = () => act(async () => setUser(null))
  await signIn()
  await hear({ ...run, phase: 'upload' } as CollectionSyncProgress)
  await signOut()
  expect(screen.getByText('Syncing to Hall')).toBeTruthy()
  await hear(ended('interrupted'))
  expect(store.getState().collectionSync.active).toBeNull()
  await signIn()
  await hear(ended('interrupted'))
  expect(screen.getByText('Stopped')).toBeTruthy()
  await signOut()
  expect(screen.queryByText('Stopped')).toBeNull()
})

test('the card of a stopped sync disappears with its collection or its TV, and the host is told of a dismissal', async () => {
  const { hear, store, callsTo } = open()
  await hear(ended('interrupted'))
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss sync card' }))
  expect(callsTo('collections.dismissTvSync')).toEqual([[{ collectionId: 'c', tvKey: 'hall' }]])
  await hear(ended('interrupted'))
  expect(screen.getByText('Stopped')).toBeTruthy()
  await act(async () => store.getActions().userCollections.removeCollection('c'))
  expect(screen.queryByText('Stopped')).toBeNull()

  store.getActions().userCollections.addCollection(testCollection({ id: 'c', name: 'Evening' }))
  act(() =>
    store.getActions().tvManagement.setSelectedTVs([{ ip: '192.168.77.21', deviceKey: 'hall' }] as never),
  )
  await hear(ended('interrupted'))
  expect(screen.getByText('Stopped')).toBeTruthy()
  await act(async () => store.getActions().tvManagement.setSelectedTVs([]))
  expect(screen.queryByText('Stopped')).toBeNull()
})

test('the card has the current name of a TV that was renamed since the sync', async () => {
  const { hear, store } = open()
  await hear(ended('interrupted'))
  const renamed = { ip: '192.168.77.21', deviceKey: 'hall', name: 'Hall', customName: 'Den' }
  act(() => store.getActions().tvManagement.setSelectedTVs([renamed]))
  expect([screen.queryByText('Den'), screen.queryByText('Hall')]).toEqual([expect.anything(), null])
})

test('after a start, a stopped sync is shown only to its own user, and again after another sync', async () => {
  vi.useFakeTimers()
  const stopped = { ...run, state: 'interrupted', isRunning: false } as ActiveTvSync
  const { store } = openTestWindow(<Sidebar />, {
    bridge: { collections: { getActiveTvSyncs: () => [{ ...stopped, collectionId: 'of Bea' }, stopped] } },
    prepare({ getActions }) {
      getActions().auth.setUser({ id: 'anna' } as never)
      getActions().userCollections.setCollections([testCollection({ id: 'c', name: 'Evening' })])
      getActions().userCollections.setHasLoaded(true)
    },
  })
  await act(async () => {})
  const shown = () => store.getState().collectionSync.active
  expect(shown()).toMatchObject({ collectionId: 'c', state: 'interrupted' })
  const other = { ...ended('completed', { uploadedCount: 10 }), tvKey: 'den' }
  await act(async () => store.getActions().collectionSync.updateFromProgress(other))
  expect(shown()).toMatchObject({ tvKey: 'den' })
  await act(() => vi.advanceTimersByTimeAsync(3000))
  expect(shown()).toMatchObject({ collectionId: 'c', tvKey: 'hall', state: 'interrupted' })
})

test('if the deletion of art was confirmed more than a day ago, resuming asks again, with the TV’s current name', async () => {
  const toClear = { confirmedAt: '2026-01-01T00:00:00.000Z', pieces: { MY_F0001: null } }
  let answer = false
  const { store, callsTo } = openTestWindow(<Sidebar />, {
    bridge: {
      collections: {
        getTvSyncStatus: () =>
          ({ state: 'interrupted', tvName: 'Hall', clearScope: 'all', toClear }) as never,
        applyCollectionToConnectedTv: () => null as never,
      },
      dialog: { confirm: () => answer },
    },
    prepare({ getActions }) {
      getActions().auth.setUser({ id: 'anna' } as never)
      getActions().userCollections.setCollections([testCollection({ id: 'c', name: 'Evening' })])
      getActions().tvManagement.setSelectedTVs([{ ip: '192.168.77.21', deviceKey: 'hall', name: 'Den' }])
    },
  })
  await act(async () =>
    store.getActions().collectionSync.updateFromProgress(ended('interrupted', { uploadedCount: 1 })),
  )
  await resume()
  expect(JSON.stringify(callsTo('dialog.confirm'))).toContain('Den')
  expect(callsTo('collections.applyCollectionToConnectedTv')).toEqual([])
  answer = true
  await resume()
  expect(callsTo('collections.applyCollectionToConnectedTv')).toMatchObject([
    [{ resume: true, clearScope: 'all' }],
  ])
})
