// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test } from 'vitest'
import { eventually } from '../../script/eventually'
import type { AccountServer } from '../../simulators/account/accountServer'
import { artworkFromRecord } from '../../shared/artwork/artworkRecords'
import { startTestAccountServer } from '../window/account/testAccountServer'
import { isImageDownloaded } from '../window/imageDownloadKey'
import { createAppStore } from '../appStore'
import { downloadedKeys } from './downloadedImages'
import { activeSyncAfterProgress, type ActiveSync } from '../collections/sync/activeSync'

let server: AccountServer
let store: ReturnType<typeof createAppStore>

beforeEach(async () => {
  localStorage.clear()
  server = await startTestAccountServer([])
  store = createAppStore()
})
afterEach(() => server.close())

const community = () => store.getActions().community
const list = (name: 'search' | 'trending') => store.getState().community.lists[name]
const cards = (from: number, count: number) =>
  Array.from({ length: count }, (_, i) => ({ id: from + i, name: 'Any' }))
/** Makes the server answer the next requests for community collections with these pages, in this order. */
function answer(...pages: { json: unknown; delayMs?: number }[]) {
  for (const { json, delayMs } of pages.reverse())
    server.fault('/api/community', { body: { json }, delayMs, times: 1 })
}

test('a slow answer to an older search is ignored', async () => {
  answer({ json: { collections: cards(1, 1) }, delayMs: 200 }, { json: { collections: cards(7, 1) } })
  const mon = community().loadList({ search: 'mon', reset: true })
  await eventually(() => expect(server.requests).toHaveLength(1))
  const monet = community().loadList({ search: 'monet', reset: true })
  await monet
  expect(list('search')).toMatchObject({ items: [{ id: '7' }], isLoading: false })
  await mon
  expect(list('search').items).toMatchObject([{ id: '7' }])
})

test('a list grows page by page until a page brings nothing new', async () => {
  answer(
    { json: { collections: cards(1, 20) } },
    { json: { collections: cards(16, 20), pagination: { total: 90, hasMore: true } } },
    { json: { collections: cards(16, 20), pagination: { total: 90, hasMore: true } } },
  )
  await community().loadList({ sort: 'trending', reset: true })
  expect(list('trending')).toMatchObject({ offset: 20, hasMore: true, total: null })
  await community().loadList({ sort: 'trending' })
  expect(list('trending')).toMatchObject({ items: { length: 35 }, offset: 40, hasMore: true, total: 90 })
  await community().loadList({ sort: 'trending' })
  expect(list('trending')).toMatchObject({ items: { length: 35 }, offset: 60, hasMore: false })
  const asked = server.requests.length
  await community().loadList({ sort: 'trending' })
  expect(server.requests).toHaveLength(asked)
})

test('a failed page keeps the cards and is requested again', async () => {
  answer({ json: { collections: cards(1, 20) } })
  await community().loadList({ reset: true })
  const mend = server.fault('/api/community', { status: 500 })
  await community().loadList({ reset: true })
  expect(list('trending')).toMatchObject({
    items: { length: 20 },
    offset: 20,
    error: 'Failed to load community collections',
  })
  mend()
  await community().loadList({})
  expect(server.requests.at(-1)?.query.get('offset')).toBe('20')
  expect(list('trending').error).toBeNull()
})

const syncing: ActiveSync = {
  collectionId: 'trips',
  tvKey: 'tv',
  state: 'syncing',
  uploadedCount: 3,
  updatedAt: 0,
}

test.each([
  [
    'is updated',
    syncing,
    { phase: 'upload', uploadedCount: 4 },
    { state: 'syncing', uploadedCount: 4, tvKey: 'tv' },
  ],
  ['keeps what an event leaves out', syncing, { itemId: 'a' }, { uploadedCount: 3, finishedAt: null }],
  [
    'ends',
    syncing,
    { phase: 'complete' },
    { state: 'completed', uploadedCount: 3, finishedAt: expect.any(String) as string },
  ],
  [
    'ends with the state from the host',
    syncing,
    { phase: 'complete', state: 'failed', lastError: 'Full' },
    { state: 'failed', lastError: 'Full' },
  ],
  ['forgets an error while it runs', syncing, { phase: 'upload', lastError: 'Full' }, { lastError: null }],
  ['starts again for another TV', syncing, { tvKey: 'other' }, { tvKey: 'other', uploadedCount: 0 }],
] as const)('a sync %s', (_, before, event, after) => {
  expect(activeSyncAfterProgress(before, { collectionId: 'trips', tvKey: 'tv', ...event })).toMatchObject(
    after,
  )
})

test('a saved picture is stored only once, and still known after a restart', () => {
  const { downloadedImages } = store.getActions()
  downloadedImages.addImages(['met:1', '', 'met:2', 'met:1'])
  downloadedImages.addImages(['met:2', null])
  expect(createAppStore().getState().downloadedImages.images).toEqual(['met:1', 'met:2'])
  expect(downloadedKeys(store.getState().downloadedImages).has('met:2')).toBe(true)
})

test('pictures that an earlier version has saved are known, however it has spelled their source', () => {
  const old = ['Met:Ab1', 'variant:frame-mat:1:Met:Ab1', 'wikimedia:File:Sea.jpg', 'variant:collage:1']
  localStorage.setItem('downloadedImages', JSON.stringify(old))
  const saved = downloadedKeys(createAppStore().getState().downloadedImages)
  const work = artworkFromRecord({ id: 'Ab1', source: 'Met' })
  expect(isImageDownloaded(saved, work)).toBe(true)
  expect(isImageDownloaded(saved, { ...work, variantKey: 'frame-mat:1' })).toBe(true)
  expect([...saved].slice(2)).toEqual(old.slice(2))
})

test('the question after an upload has a default orientation', () => {
  store.getActions().showOnTvPrompt.show({ contentId: 'MY_F1', orientation: 'PORTRAIT' as never })
  expect(store.getState().showOnTvPrompt).toMatchObject({
    visible: true,
    orientation: 'landscape',
  })
  store.getActions().showOnTvPrompt.hide()
  expect(store.getState().showOnTvPrompt).toMatchObject({ visible: false, contentId: null })
})
