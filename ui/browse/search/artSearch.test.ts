// @vitest-environment jsdom
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import { ArtSearch } from './artSearch'
import { sourceSearches, searchedTogether } from './sourceSearches'
import type { ArtSource } from '../../../shared/artwork/artSources'
import { searchProgress } from './useArtSourceSearch'

type Answer = (images?: number | Error) => Promise<void>

/** A search with fake sources, which answer when the test calls `answer`. */
function openSearch() {
  const asked: { source: ArtSource; query: string; from: number; answer: Answer }[] = []
  for (const source of searchedTogether) {
    vi.spyOn(sourceSearches[source], 'ask').mockImplementation(
      (query, from) =>
        new Promise((resolve, reject) => {
          const answer: Answer = async (images = 20) => {
            if (images instanceof Error) reject(images)
            else resolve({ images: Array.from({ length: images }, (_, i) => found(`${query} ${from + i}`)) })
            await vi.advanceTimersByTimeAsync(0)
          }
          asked.push({ source, query, from, answer })
        }),
    )
  }
  const search = new ArtSearch()
  onTestFinished(search.reset)
  const latest = (source: ArtSource, query?: string) =>
    asked.findLast((request) => request.source === source && (!query || request.query === query))!.answer
  const standing = (source: ArtSource = 'wikimedia') => searchProgress(search.state, source)
  const ids = (source: ArtSource = 'wikimedia') => search.state.sources[source].images.map(({ id }) => id)
  return { search, asked, latest, standing, ids }
}

const found = (id: string) => artworkFromRecord({ id, urls: { full: id } })
const offline = new Error('Offline')

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a late answer adds no tab, and sources without a result lose theirs', async () => {
  const { search, latest, standing } = openSearch()
  void search.search('sea')
  expect(standing().listed).toEqual(searchedTogether)
  for (const source of searchedTogether.slice(1)) await latest(source)()
  expect(standing().listed).toEqual(searchedTogether)
  await latest(searchedTogether[0]!)(0)
  expect(standing().listed).toEqual(searchedTogether.slice(1))
})

test('the first answer is shown while the other sources are still searching', async () => {
  const { search, latest, standing, ids } = openSearch()
  void search.search('sea')
  expect(standing('cleveland')).toMatchObject({ searched: false, loading: true, found: [] })
  await latest('cleveland')()
  expect(standing('cleveland')).toMatchObject({ searched: true, loading: false, found: ['cleveland'] })

  void search.loadNextPage('cleveland')
  void search.loadNextPage('cleveland')
  await latest('cleveland')(3)
  expect(ids('cleveland')).toHaveLength(23)
  void search.loadNextPage('cleveland')
  expect(standing('cleveland').loading).toBe(false)
})

test('results of an earlier search are never mixed with those of the next one', async () => {
  const { search, latest, standing, ids } = openSearch()
  void search.search('monet')
  await latest('wikimedia')(2)
  await latest('unsplash')(2)
  void search.search('turner')
  expect([standing().isStale, ids()]).toEqual([true, ['monet 0', 'monet 1']])
  await latest('artic', 'monet')(5)
  expect(standing().found).toEqual(['wikimedia', 'unsplash'])

  await latest('cleveland', 'turner')(1)
  expect([standing().found, ids()]).toEqual([['cleveland'], []])
  await latest('wikimedia')(offline)
  expect(ids()).toEqual([])
})

test('after a failure, a source isn’t asked for ten seconds, and then for the same page again', async () => {
  const { search, asked, latest, standing, ids } = openSearch()
  const pages = () => asked.filter(({ source }) => source === 'wikimedia').map(({ from }) => from)
  void search.search('sea')
  for (const source of searchedTogether) await latest(source)(offline)
  expect(standing()).toMatchObject({ searched: true, haveAllFailed: true, loading: false })
  for (let half = 0; half < 19; half++) {
    void search.loadNextPage('wikimedia')
    await vi.advanceTimersByTimeAsync(500)
  }
  expect(pages()).toEqual([0])
  await vi.advanceTimersByTimeAsync(500)
  expect([pages(), standing().loading]).toEqual([[0, 0], false])

  // After the second failure, the pause is twice as long.
  await latest('wikimedia')(offline)
  await vi.advanceTimersByTimeAsync(19_999)
  expect(pages()).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(1)
  expect(pages()).toHaveLength(3)

  await latest('wikimedia')(2)
  expect([ids(), standing().haveAllFailed]).toEqual([['sea 0', 'sea 1'], false])
  search.reset()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked).toHaveLength(2 * searchedTogether.length + 1)
})

test('when the network is back, a search that has failed continues at once', async () => {
  const { search, asked, latest } = openSearch()
  const requests = () => asked.filter(({ source }) => source === 'wikimedia').length
  void search.search('sea')
  for (const pauseMs of [10_000, 20_000, 40_000, 80_000]) {
    await latest('wikimedia')(offline)
    await vi.advanceTimersByTimeAsync(pauseMs)
  }
  await latest('wikimedia')(offline)
  window.dispatchEvent(new Event('online'))
  expect(requests()).toBe(6)

  // The request after the `online` event may fail, too, because it comes too early. The pause before the next request
  // is then ten seconds again.
  await latest('wikimedia')(offline)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(requests()).toBe(7)
  search.reset()
  window.dispatchEvent(new Event('online'))
  expect(requests()).toBe(7)
})
