// @vitest-environment jsdom
import { act, cleanup, fireEvent, renderHook, screen, waitFor } from '@testing-library/react'
import { Route, Routes, useNavigate } from 'react-router'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import type { AccountServer } from '../../../simulators/account/accountServer'
import { buildCollectionMembershipIndex } from '../../collections/collectionsWithPicture'
import { startTestAccountServer } from '../../window/account/testAccountServer'
import { openTestWindow } from '../../testWindow'
import { PopularScreen } from './PopularScreen'
import { popularImageUrl, type PopularRange } from './popularChart'
import {
  countActivePopularFilters,
  filterPopularChart,
  storePopularFilters,
  noFilters,
  readPopularFilters,
} from './popularFilters'
import { seededShuffle } from './seededShuffle'
import { popularChartCache, usePopularChart } from './usePopularChart'
import { eventually } from '../../../script/eventually'
import { testCollection } from '../../collections/testCollection'

globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}

const route = 'GET /api/downloads/popular/chart'
let server: AccountServer

beforeEach(async () => {
  localStorage.clear()
  popularChartCache.clear()
  server = await startTestAccountServer([])
})
afterEach(() => {
  cleanup()
  return server.close()
})

const openChart = (range: PopularRange) =>
  renderHook((given: { range: PopularRange }) => usePopularChart({ ...given, orientation: 'landscape' }), {
    initialProps: { range },
  })
const asked = () => server.requests.filter(({ path }) => path.startsWith('/api/downloads/popular'))
const answer = (...ids: string[]) => ({ body: { json: ids.map((id) => ({ image_id: id })) } })

test('a slow chart isn’t shown after the user has chosen another one, and each is requested only once', async () => {
  let answerWeek = () => {}
  const until = new Promise<void>((resolve) => (answerWeek = resolve))
  server.fault(route, { ...answer('of the week'), until, times: 1 })
  const { result, rerender } = openChart('week')
  await waitFor(() => expect(asked()).toHaveLength(1))
  rerender({ range: 'month' })
  await waitFor(() => expect(result.current.images.length).toBeGreaterThan(1))
  const month = result.current.images
  await act(async () => {
    answerWeek()
    await eventually(() => expect(popularChartCache.size).toBe(2))
  })
  expect(result.current.images).toBe(month)

  rerender({ range: 'week' })
  expect(result.current).toMatchObject({ images: [{ image_id: 'of the week' }], loading: false })
  expect(asked()).toHaveLength(2)
})

test('if the server has no charts, its plain list is used; after an error, the chart can be requested again', async () => {
  server.fault(route, { status: 404, times: 1 })
  const { result, rerender } = openChart('year')
  await waitFor(() => expect(result.current.images.length).toBeGreaterThan(1))
  expect(asked().map(({ path }) => path)).toEqual(['/api/downloads/popular/chart', '/api/downloads/popular'])

  server.fault(route, { status: 500, times: 1 })
  rerender({ range: 'all' })
  expect(result.current).toMatchObject({ images: [], loading: true, error: null })
  await waitFor(() => expect(result.current).toMatchObject({ images: [], loading: false }))
  expect(result.current.error).toBeTruthy()
  await act(() => result.current.refresh())
  expect(result.current.error).toBeNull()
  expect(result.current.images.length).toBeGreaterThan(1)
})

test('an empty chart is requested again at the next visit', async () => {
  server.fault(route, { ...answer(), times: 1 })
  const { result, rerender } = openChart('week')
  await waitFor(() => expect(result.current.loading).toBe(false))
  rerender({ range: 'all' })
  await waitFor(() => expect(result.current.images.length).toBeGreaterThan(1))
  rerender({ range: 'week' })
  await waitFor(() => expect(result.current.images.length).toBeGreaterThan(1))
})

test('after "Go back", the chart has the same time range and is still shuffled', async () => {
  server.fault(route, answer())
  let navigate!: ReturnType<typeof useNavigate>
  const ExposeNavigate = () => ((navigate = useNavigate()), null)
  openTestWindow(
    <>
      <ExposeNavigate />
      <Routes>
        <Route path="/popular" element={<PopularScreen />} />
        <Route path="*" element={null} />
      </Routes>
    </>,
    { at: '/popular' },
  )
  const openMenu = () => {
    fireEvent.click(screen.getByRole('button', { name: 'View options' }))
    return screen.getByRole('menuitemcheckbox', { name: 'Shuffle' })
  }
  const chosen = () => [
    screen.getByRole('tab', { selected: true }).textContent,
    openMenu().getAttribute('aria-checked'),
  ]
  fireEvent.click(screen.getByRole('tab', { name: 'Week' }))
  fireEvent.click(openMenu())
  await act(async () => navigate('/artists'))
  expect(screen.queryByRole('tab')).toBeNull()
  await act(async () => navigate(-1))
  expect(chosen()).toEqual(['Week', 'true'])
  await act(async () => navigate('/artists'))
  await act(async () => navigate('/popular'))
  expect(chosen()).toEqual(['All time', 'false'])
})

test('a chart stays where the user has scrolled it when its latest version has loaded', async () => {
  const outdated = { images: [artworkFromRecord({ image_id: 'of yesterday' })], loadedAt: 0 }
  popularChartCache.set('all:landscape', outdated)
  let answerChart = () => {}
  server.fault(route, { until: new Promise<void>((resolve) => (answerChart = resolve)) })
  const main = Object.assign(document.createElement('main'), { className: 'main-content' })
  main.scrollTo = (_left, top = 0) => void (main.scrollTop = Number(top))
  document.body.append(main)
  onTestFinished(() => main.remove())
  openTestWindow(<PopularScreen />)
  await waitFor(() => expect(asked()).toHaveLength(1))
  // Waits until the screen has stopped scrolling to its top, which it does several times after it opens.
  await new Promise((resolve) => setTimeout(resolve, 100))
  main.scrollTop = 300
  answerChart()
  await waitFor(() => expect(popularChartCache.get('all:landscape')).not.toBe(outdated))
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(main.scrollTop).toBe(300)
})

test('filters hide pictures that the user has or doesn’t want, and are kept after a restart', () => {
  const chart: Artwork[] = [
    artworkFromRecord({ id: 'saved', source: 'met', quality: '4K' }),
    artworkFromRecord({ id: 'kept', source: 'met', quality: '4K', is_new: true }),
    artworkFromRecord({ id: 'small', source: 'met', quality: 'HD', is_new: true }),
    artworkFromRecord({ id: 'fine', source: 'met', quality: '4K', is_new: true }),
  ]
  const kept = artworkFromRecord({ image_id: 'kept', image_source: 'met' })
  const collected = buildCollectionMembershipIndex([testCollection({ remoteImages: [kept] })])
  const left = (filters: object, signedIn = true) =>
    filterPopularChart(
      chart,
      { ...noFilters, ...filters },
      { downloaded: new Set(['met:saved']), collected: signedIn ? collected : null },
    ).map(({ id }) => id)
  expect(left({})).toHaveLength(4)
  expect(left({ hideDownloaded: true })).toEqual(['kept', 'small', 'fine'])
  expect(left({ fourKOnly: true, newOnly: true })).toEqual(['kept', 'fine'])
  expect(left({ hideInCollections: true })).toEqual(['saved', 'small', 'fine'])
  expect(left({ hideInCollections: true }, false)).toHaveLength(4)

  expect(readPopularFilters()).toEqual(noFilters)
  localStorage.setItem('popular.listFilters', '{"fourKOnly":true}')
  expect(readPopularFilters()).toEqual({ ...noFilters, fourKOnly: true })
  const filters = { ...noFilters, newOnly: true, hideInCollections: true }
  storePopularFilters(filters)
  expect(readPopularFilters()).toEqual(filters)
  expect([true, false].map((isSignedIn) => countActivePopularFilters(filters, isSignedIn))).toEqual([2, 1])
})

test('the same seed always gives the same order', () => {
  const list = Array.from({ length: 8 }, (_, place) => place)
  expect(seededShuffle(list, 1)).toEqual(seededShuffle(list, 1 + 2 ** 32))
  expect(seededShuffle(list, 1)).not.toEqual(seededShuffle(list, 2))
  expect(seededShuffle(list, 7).sort()).toEqual(list)
})

const photo = 'https://images.unsplash.com/r'
const museum = 'https://museum.example/r'
test.each<[string, ArtworkRecord, unknown]>([
  ['the larger copy', { regular_url: photo, thumb_url: 'https://images.unsplash.com/t' }, photo],
  ['the thumbnail if there is nothing larger', { urls: { thumb: photo } }, photo],
  ["the photo service's art as it is", { source: 'unsplash', regular_url: museum }, museum],
  [
    'a museum’s picture through the account server',
    { source: 'met', regular_url: museum },
    expect.stringContaining('/api/image-proxy?url=https%3A%2F%2Fmuseum.example'),
  ],
  ['nothing', { source: 'met' }, null],
])('a chart shows %s', (_, item, url) => expect(popularImageUrl(artworkFromRecord(item))).toEqual(url))
