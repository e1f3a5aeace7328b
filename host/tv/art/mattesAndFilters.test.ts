import { expect, onTestFinished, test } from 'vitest'
import { startHome } from '../../../simulators/home'
import type { TvOptions } from '../../../simulators/tv/simulatedTv'
import { supportsMattesForArtItem } from '../../../shared/tvArtItemRules'
import { filterIdOrNullIfUnknown, normalizeContentIds } from './artItemFields'
import { eventually } from '../../../script/eventually'
import { createTestTvServices } from '../testTvServices'
import { TvMattesAndFilters } from './mattesAndFilters'

const GONE = 'This art item is no longer available on the connected TV.'

async function start(options: TvOptions = {}) {
  const home = await startHome({ tvs: [{ kind: 'frame-2022', person: 'allows', pieces: 8, ...options }] })
  onTestFinished(() => home.stop())
  const connection = await createTestTvServices(home.lan, { answer: 400 })
    .connection()
    .pair({ ip: '192.168.77.21' })
  return {
    tv: home.tvs[0]!,
    library: new TvMattesAndFilters(() => connection),
  }
}

test('a matte is set on all pieces that support it, and the piece on screen is shown again once', async () => {
  const { library, tv } = await start()
  const [shown, second, third] = tv.gallery.pieces
  const small = tv.gallery.pieces[7]!
  tv.planAnswer('change_matte', {})
  tv.planAnswer('change_matte', { error: '-7' })
  const ids = [shown!, small, second!, third!].map((piece) => piece.contentId)
  expect(
    await library.applyMatteBulk([` ${ids[0]} `, ids[0], '', 7, ...ids, 'MY_F9999'], 'modern_navy'),
  ).toEqual({
    updatedContentIds: [ids[0], ids[3]],
    failed: [
      { contentId: ids[1], message: 'This art item does not support mattes.' },
      { contentId: 'MY_F9999', message: GONE },
      { contentId: ids[2], message: 'TV error code: -7', code: 'TV_REFUSED' },
    ],
  })
  expect([shown!.matteId, third!.matteId]).toEqual(['modern_navy', 'modern_navy'])
  const isShownAgain = () =>
    expect(tv.receivedRequests('select_image')).toMatchObject([{ content_id: ids[0], show: true }])
  await eventually(isShownAgain)
})

test('mattes that a TV sets without answering count, but not those after it has lost its power', async () => {
  const { library, tv } = await start()
  const ids = tv.gallery.pieces.slice(0, 4).map(({ contentId }) => contentId)
  tv.planAnswer('change_matte', { silent: true })
  tv.planAnswer('change_matte', {})
  tv.planAnswer('change_matte', { delayMs: 60_000 })
  const changing = library.applyMatteBulk(ids, 'modern_navy')
  await eventually(() => expect(tv.receivedRequests('change_matte')).toHaveLength(3))
  tv.setPower('off')
  const { updatedContentIds, failed } = await changing
  expect(updatedContentIds).toEqual(ids.slice(0, 2))
  expect(failed.map(({ contentId, code }) => [contentId, code])).toEqual(
    ids.slice(2).map((id) => [id, 'NOT_CONNECTED']),
  )
})

test('new mattes don’t interrupt a programme, or hide a piece that was shown meanwhile', async () => {
  const { library, tv } = await start()
  const [shown, later] = tv.gallery.pieces.map(({ contentId }) => contentId)
  tv.art.setArtMode(false)
  const wasAsked = (times: number) =>
    eventually(() => expect(tv.receivedRequests('get_artmode_status')).toHaveLength(times))
  await library.applyMatteBulk([shown], 'modern_navy')
  await wasAsked(1)
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(tv.art.artMode).toBe(false)

  tv.art.setArtMode(true)
  tv.planAnswer('get_artmode_status', { delayMs: 50 })
  await library.applyMatteBulk([shown], 'modern_polar')
  await wasAsked(2)
  tv.art.show(tv.gallery.find(later)!)
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(tv.gallery.current).toBe(later)
})

test('a TV that never says whether it is in Art Mode selects a piece with a new matte again, without interrupting', async () => {
  const { library, tv } = await start({ kind: 'frame-2019' })
  const [{ contentId }] = tv.gallery.pieces as [(typeof tv.gallery.pieces)[0]]
  tv.art.artMode = false
  await library.applyMatteBulk([contentId], 'modern_navy')
  await eventually(() =>
    expect(tv.receivedRequests('select_image')).toMatchObject([{ content_id: contentId }]),
  )
  expect(tv.art.artMode).toBe(false)
})

test('a filter that isn’t in the list is read from the TV only with resolveFilterDetails', async () => {
  const { library, tv } = await start()
  const piece = tv.gallery.pieces[0]!
  const ids = [piece.contentId, tv.gallery.pieces[3]!.contentId, 'SAM-S0006', 'MY_F9999']
  const { items } = await library.readMattesAndFilters(ids)
  expect(
    items.map(({ filterId, filterResolved, isDeletable }) => [filterId, filterResolved, isDeletable]),
  ).toEqual([
    [null, false, true],
    ['Mono', true, true],
    [null, false, false],
    [null, false, false],
  ])
  expect(items[3]!.filterError).toBe(GONE)
  const before = tv.receivedRequests('get_content_list').length

  tv.planAnswer('get_content_list', { fields: { content_id: ids[0], filter_id: 'Sepia' } })
  const details = await library.readMattesAndFilters([ids[0]], { resolveFilterDetails: true })
  expect(details.items).toMatchObject([{ filterId: 'Sepia', filterResolved: true, supportsMattes: true }])
  expect(tv.receivedRequests('get_content_list').length).toBeGreaterThan(before)
})

test('without a connection, only a call without pieces succeeds', async () => {
  const library = new TvMattesAndFilters(() => null)
  expect(await library.readMattesAndFilters([])).toEqual({ items: [] })
  await expect(library.applyFilterBulk(['MY_F0001'])).rejects.toThrow('TV connection is not available')
})

test('ids, photo filters and support for mattes are read correctly', () => {
  expect(normalizeContentIds([' MY_A ', 'MY_A', '', 7])).toEqual(['MY_A'])
  expect(
    [{ filter_id: null }, { photoFilterId: ' ' }, { current_filter_id: ' Ink ' }, {}].map(
      filterIdOrNullIfUnknown,
    ),
  ).toEqual(['None', 'None', 'Ink', null])
  const sizes = [
    { width: '3840', height: 2160 },
    { width: 2160, height: 3840 },
    { width: 3840, height: 3840 },
    {},
  ]
  expect(sizes.map(supportsMattesForArtItem)).toEqual([true, true, false, false])
})
