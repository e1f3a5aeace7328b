// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge } from '../../../../shared/bridge/fake'
import { installTestBridge } from '../../../bridge'
import type { TvPiece } from './tvPieces'
import { TvArtThumbnails } from './tvArtThumbnails'

const tv = { ip: '10.0.0.1' }
const ids = (count: number) => Array.from({ length: count }, (_, i) => `MY_F${i}`)
const listed = (count: number) =>
  ids(count).map((id) => ({ id, content_id: id, image_date: `date of ${id}` }) as unknown as TvPiece)

/**
 * Creates the thumbnails of a TV whose art list is empty. Requests to the TV wait until the test calls `answer`.
 * `cached` are the pictures in the host's cache, by content id.
 */
function open(cached: Record<string, string> = {}) {
  const waiting: { id: string; answer(picture: string | null): void }[] = []
  let mostCacheReads = 0
  let cacheReads = 0
  const fake = createFakeBridge({
    tvArt: {
      getThumbnail: (_tv, id) => new Promise((resolve) => waiting.push({ id, answer: resolve })),
      async getCachedThumbnail(_tv, id) {
        mostCacheReads = Math.max(mostCacheReads, ++cacheReads)
        await Promise.resolve()
        cacheReads--
        return cached[id] ?? null
      },
    },
  })
  installTestBridge(fake.bridge)
  const thumbnails = new TvArtThumbnails(tv)
  void thumbnails.resumeAndShowCached([])
  return {
    ...fake,
    thumbnails,
    asked: () => fake.callsTo('tvArt.getThumbnail').map(([, id]) => id),
    async answer(id: string, picture: string | null) {
      const [request] = waiting.splice(
        waiting.findIndex((one) => one.id === id),
        1,
      )
      request!.answer(picture)
      await vi.advanceTimersByTimeAsync(0)
    },
    mostCacheReads: () => mostCacheReads,
  }
}

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

test('ten thumbnails are fetched at a time, in the order of the tiles, each with the date of its piece', async () => {
  const { thumbnails, asked, answer, callsTo } = open()
  void thumbnails.resumeAndShowCached(listed(25))
  ids(25).forEach((id) => thumbnails.request(id))
  await vi.advanceTimersByTimeAsync(0)
  expect(asked()).toEqual(ids(10))
  expect(callsTo('tvArt.getThumbnail')[3]).toEqual([tv, 'MY_F3', { version: 'date of MY_F3' }])

  const watcher = vi.fn()
  thumbnails.watch('MY_F3', watcher)
  thumbnails.cancelWaitingRequest('MY_F10')
  await answer('MY_F3', 'picture')
  expect(asked().slice(10)).toEqual(['MY_F11'])
  expect(thumbnails.get('MY_F3')).toBe('picture')
  expect(watcher).toHaveBeenCalledOnce()
})

test('no thumbnail is requested before the date of its piece is known', async () => {
  const { thumbnails, callsTo } = open()
  thumbnails.clearAndPause()
  thumbnails.request('MY_F0')
  await vi.advanceTimersByTimeAsync(0)
  expect(callsTo('tvArt.getThumbnail')).toEqual([])
  void thumbnails.resumeAndShowCached(listed(1))
  await vi.advanceTimersByTimeAsync(0)
  expect(callsTo('tvArt.getThumbnail')).toEqual([[tv, 'MY_F0', { version: 'date of MY_F0' }]])
})

test('a thumbnail that the TV refuses is requested three times, with pauses', async () => {
  const { thumbnails, asked, answer } = open()
  thumbnails.request('a')
  await vi.advanceTimersByTimeAsync(0)
  for (const pause of [2000, 4000]) {
    const before = asked().length
    await answer('a', null)
    thumbnails.request('a')
    await vi.advanceTimersByTimeAsync(pause - 1)
    expect(asked()).toHaveLength(before)
    await vi.advanceTimersByTimeAsync(1)
    expect(asked()).toHaveLength(before + 1)
  }
  await answer('a', null)
  thumbnails.request('a')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked()).toHaveLength(3)

  thumbnails.clearAndPause()
  void thumbnails.resumeAndShowCached([])
  thumbnails.request('a')
  await vi.advanceTimersByTimeAsync(0)
  expect(asked()).toHaveLength(4)
})

test('answers to requests from before a reset are ignored', async () => {
  const { thumbnails, asked, answer } = open()
  ids(10).forEach((id) => thumbnails.request(id))
  await vi.advanceTimersByTimeAsync(0)
  thumbnails.clearAndPause()
  void thumbnails.resumeAndShowCached([])
  ids(12).forEach((id) => thumbnails.request(id))
  await vi.advanceTimersByTimeAsync(0)
  expect(asked()).toHaveLength(20)

  // The first requests for these two thumbnails were sent before `clearAndPause`, so the answers to them are ignored.
  await answer('MY_F0', 'old picture')
  await answer('MY_F1', null)
  expect(thumbnails.get('MY_F0')).toBeUndefined()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked()).toHaveLength(20)
  await answer('MY_F0', 'new picture')
  expect(thumbnails.get('MY_F0')).toBe('new picture')
  expect(asked()).toHaveLength(21)
})

test('a deleted piece gets no thumbnail any more, and another request takes its place', async () => {
  const { thumbnails, asked, answer, callsTo } = open()
  ids(11).forEach((id) => thumbnails.request(id))
  await vi.advanceTimersByTimeAsync(0)
  thumbnails.removePieces(['MY_F4'])
  expect(asked()).toHaveLength(11)
  await answer('MY_F4', 'late')
  thumbnails.request('MY_F4')
  await vi.advanceTimersByTimeAsync(0)
  expect(thumbnails.get('MY_F4')).toBeUndefined()
  expect(asked()).toHaveLength(11)

  // The TV gives the id of the deleted piece to a new photo.
  thumbnails.addPiece({ ...listed(5)[4]!, image_date: 'new' })
  thumbnails.request('MY_F4')
  await answer('MY_F0', 'picture')
  expect(callsTo('tvArt.getThumbnail')[11]).toEqual([tv, 'MY_F4', { version: 'new' }])
})

test('cached thumbnails appear all at once, and the TV is not asked for them', async () => {
  const items = listed(100)
  const cached = Object.fromEntries(items.slice(0, 90).map(({ id }) => [id, `picture ${id}`]))
  const { thumbnails, asked, mostCacheReads } = open(cached)
  const watcher = vi.fn()
  thumbnails.watch('MY_F89', watcher)
  await thumbnails.resumeAndShowCached(items)
  expect(thumbnails.get('MY_F89')).toBe('picture MY_F89')
  expect(watcher).toHaveBeenCalledOnce()
  expect(mostCacheReads()).toBeLessThanOrEqual(32)
  thumbnails.request('MY_F0')
  thumbnails.request('MY_F95')
  await vi.advanceTimersByTimeAsync(0)
  expect(asked()).toEqual(['MY_F95'])
})

test('thumbnails that were read from the cache for an older list are ignored', async () => {
  const items = listed(3)
  const { thumbnails } = open({ MY_F0: 'old picture' })
  const reading = thumbnails.resumeAndShowCached(items)
  thumbnails.clearAndPause()
  await reading
  expect(thumbnails.get('MY_F0')).toBeUndefined()
})
