// @vitest-environment jsdom
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../../shared/bridge/fake'
import type { ArtItemSettings, DeletedArt, LabelledTvArtItem } from '../../../shared/bridge/tv'
import { codedError, type ErrorCode } from '../../../shared/errorCodes'
import { installTestBridge } from '../../bridge'
import { buildTvArtInspectorState } from './pieces/tvArtInspectorState'
import { TvArt } from './tvArt'
import { TvArtActions } from './tvArtActions'

const tv = { ip: '10.0.0.1', deviceKey: 'salon' }
const piece = (content_id: string, more: Partial<LabelledTvArtItem> = {}) =>
  ({ content_id, category_id: 'MY-C0002', width: 3840, height: 2160, ...more }) as LabelledTvArtItem
const art = [
  piece('MY_F1', { title: 'Sea' }),
  piece('MY_F2', { filter_id: 'Ink' }),
  piece('MY_F1', { title: 'Sea, once more', category_id: 'MY-C0008' }),
  piece('SAM-3', { category_id: 'SAM-C1' }),
  piece('MY_F4'),
]
const settingsOf = (contentId: string): ArtItemSettings => ({
  contentId,
  matteId: 'none',
  filterId: null,
  filterResolved: false,
  supportsMattes: true,
  isDeletable: true,
  filterError: null,
})

async function open({ tvArt = {} }: { tvArt?: FakeAnswers['tvArt'] } = {}) {
  const fake = createFakeBridge({
    tvArt: {
      getArtList: () => art,
      getCurrentArt: () => ({ content_id: 'MY_F4' }) as never,
      getCachedThumbnail: () => null,
      getPhotoFilters: () => [],
      getArtItemSettings: (_tv, ids) => ({ items: ids.map(settingsOf) }),
      selectImage: () => null,
      ...tvArt,
    },
    dialog: { confirm: () => true },
  })
  installTestBridge(fake.bridge)
  const deselect = vi.fn()
  const screen = new TvArt(tv, deselect)
  const actions = new TvArtActions(tv, screen)
  onTestFinished(screen.listenForChanges())
  screen.reloadAllOrPause(true)
  await settle()
  const state = () => screen.state.get()
  const listed = (...ids: string[]) => state().artList.filter((item) => ids.includes(item.content_id))
  return {
    tvArt: screen,
    actions,
    state,
    listed,
    deselect,
    ids: () => state().artList.map(({ id }) => id),
    ...fake,
  }
}

const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const toasts = { success: vi.spyOn(toast, 'success'), error: vi.spyOn(toast, 'error') }
const said = () => ({
  success: toasts.success.mock.calls.map(([text]) => text),
  error: toasts.error.mock.calls.map(([text]) => text),
})

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
})
afterEach(() => void vi.useRealTimers())

test('a piece that the TV lists twice appears once', async () => {
  const { state, ids } = await open()
  expect(ids()).toEqual(['MY_F1', 'MY_F2', 'SAM-3', 'MY_F4'])
  expect(state()).toMatchObject({ isLoading: false, currentArt: { content_id: 'MY_F4' } })
  expect(state().artList[0]!.title).toBe('Sea')
})

test('a list that was requested before the TV disconnected is ignored', async () => {
  let answer = (_list: LabelledTvArtItem[]) => {}
  const { tvArt, state, ids } = await open({
    tvArt: { getArtList: () => new Promise((resolve) => (answer = resolve)) },
  })
  const late = answer
  tvArt.reloadAllOrPause(false)
  expect(state()).toMatchObject({ isLoading: false, currentArt: null })
  tvArt.reloadAllOrPause(true)
  late([piece('MY_F9')])
  await settle()
  expect(ids()).toEqual([])
  expect(state().isLoading).toBe(true)
  answer(art)
  await settle()
  expect(ids()).toHaveLength(4)
})

test('only pieces that the TV has deleted disappear from the screen', async () => {
  const { tvArt, actions, state, ids, listed, deselect, callsTo } = await open({
    tvArt: { deleteArtList: () => ({ deleted: ['MY_F4'], failed: ['MY_F1'] }) },
  })
  tvArt.setSelectionAndRequestSettings(listed('MY_F1', 'SAM-3', 'MY_F4'))
  await actions.deleteMyPhotosIfConfirmed(listed('MY_F1', 'SAM-3', 'MY_F4'))
  expect(callsTo('dialog.confirm')).toMatchObject([[{ message: 'Delete 2 images?' }]])
  expect(callsTo('tvArt.deleteArtList')).toEqual([[tv, ['MY_F1', 'MY_F4']]])
  expect(ids()).toEqual(['MY_F1', 'MY_F2', 'SAM-3'])
  expect(state().currentArt).toBeNull()
  expect(new Set(deselect.mock.calls.flat(2))).toEqual(new Set(['MY_F1', 'SAM-3', 'MY_F4']))
  expect(said()).toEqual({
    success: ['Deleted 1 item from the TV.'],
    error: ['Failed to delete the selected TV art.'],
  })
})

test.each<[string, () => DeletedArt]>([
  ['deletes nothing', () => ({ deleted: [], failed: ['MY_F1'] })],
  [
    'is not connected',
    () => {
      throw new Error('Not connected to TV')
    },
  ],
])('the list stays as it is when the TV %s', async (_, deleteArtList) => {
  const { actions, ids, listed, deselect } = await open({ tvArt: { deleteArtList } })
  await actions.deleteMyPhotosIfConfirmed(listed('MY_F1'))
  expect(ids()).toHaveLength(4)
  expect(deselect).not.toHaveBeenCalled()
  expect(said()).toEqual({ success: [], error: ['Failed to delete the selected TV art.'] })
})

test.each([
  ['modern', 'navy', 'modern_navy'],
  ['modern', null, 'modern'],
  ['none', 'navy', 'none'],
])('the matte %s in the colour %s is sent to the TV as %s', async (type, color, matteId) => {
  const { tvArt, actions, state, listed, callsTo } = await open({
    tvArt: {
      applyMatteBulk: () => ({
        updatedContentIds: ['MY_F1'],
        failed: [{ contentId: 'MY_F2', message: 'Too small.' }],
      }),
    },
  })
  tvArt.setSelectionAndRequestSettings(listed('MY_F1', 'MY_F2'))
  await actions.applyMatteToSelected(type, color)
  expect(callsTo('tvArt.applyMatteBulk')).toEqual([[tv, ['MY_F1', 'MY_F2'], matteId]])
  expect(state().artList.map((item) => item.matte_id)).toEqual([matteId, undefined, undefined, undefined])
  expect(tvArt.itemSettings.state.get().selected.size).toBe(2)
  expect(said()).toEqual({ success: ['Updated the mat on 1 item.'], error: ['Too small.'] })
})

test.each<[code: ErrorCode | undefined, message: string]>([
  [undefined, 'Some items could not be updated.'],
  ['TV_REFUSED', "The TV doesn't accept this filter on 1 item. Try another one."],
  ['NOT_CONNECTED', "The TV doesn't answer. The filter wasn't updated on 1 item."],
])('a change that failed with the code %s is reported as “%s”', async (code, message) => {
  const { tvArt, actions, listed } = await open({
    tvArt: {
      applyFilterBulk: () => ({ updatedContentIds: [], failed: [{ contentId: 'MY_F1', message: '', code }] }),
    },
  })
  tvArt.setSelectionAndRequestSettings(listed('MY_F1'))
  await actions.applyFilterToSelected('Ink')
  expect(said()).toEqual({ success: [], error: [message] })
})

test('a piece that the user shows becomes the current one', async () => {
  const { actions, state, callsTo } = await open()
  await actions.show({ ...piece('MY_F1', { title: 'Sea' }), id: 'MY_F1' })
  expect(callsTo('tvArt.selectImage')).toEqual([[tv, 'MY_F1', 'MY-C0002']])
  expect(state().currentArt).toMatchObject({ content_id: 'MY_F1', display_title: 'Sea' })
  expect(said().success).toEqual(['Artwork selected on the TV.'])
})

test('requests contain the dates of the pieces; a piece that was replaced stays untouched, and the list is reloaded', async () => {
  const date = '2026:01:02 03:04:05'
  const gone = 'That piece is no longer on the TV.'
  const dated = [piece('MY_F1', { image_date: date }), piece('MY_F4')]
  const { tvArt, actions, listed, deselect, callsTo } = await open({
    tvArt: {
      getArtList: () => dated,
      selectImage: () => {
        throw codedError('PIECE_GONE', gone)
      },
      deleteArtList: () => ({ deleted: ['MY_F4'], failed: [], gone: ['MY_F1'] }),
      applyMatteBulk: () => ({
        updatedContentIds: [],
        failed: [{ contentId: 'MY_F1', message: gone, code: 'PIECE_GONE' }],
      }),
    },
  })
  const reads = () => callsTo('tvArt.getArtList').length
  const named = { MY_F1: date }
  tvArt.setSelectionAndRequestSettings(listed('MY_F1', 'MY_F4'))

  await actions.deleteMyPhotosIfConfirmed(listed('MY_F1', 'MY_F4'))
  expect(callsTo('tvArt.deleteArtList')).toEqual([[tv, ['MY_F1', 'MY_F4'], named]])
  expect(said()).toEqual({ success: ['Deleted 1 item from the TV.'], error: [gone] })
  expect(reads()).toBe(2)

  await actions.applyMatteToSelected('none', null)
  expect(callsTo('tvArt.applyMatteBulk')).toEqual([[tv, ['MY_F1', 'MY_F4'], 'none', named]])
  await actions.show(listed('MY_F1')[0]!)
  expect(callsTo('tvArt.selectImage')).toEqual([[tv, 'MY_F1', 'MY-C0002', true, date]])
  expect(said().error).toEqual([gone, gone, gone])
  expect(reads()).toBe(4)

  await settle()
  deselect.mockClear()
  await tvArt.reloadAll()
  expect(deselect).not.toHaveBeenCalled()
  // A new piece gets the id of a selected one. The user hasn't selected the new piece, so it must be deselected.
  dated[0] = piece('MY_F1', { image_date: '2026:01:02 03:04:06' })
  await tvArt.reloadAll()
  expect(deselect).toHaveBeenCalledOnce()
})

test('the current piece changes with the reports of this TV, not of another', async () => {
  const { state, fire } = await open()
  const show = (ip: string, content_id: string) =>
    fire('tvArt.onCurrentArtChange', {
      updatedAt: 1,
      tvIp: ip,
      currentArt: { content_id, category_id: null },
    })
  show('10.0.0.2', 'MY_F1')
  expect(state().currentArt?.content_id).toBe('MY_F4')
  show(tv.ip, 'MY_F1')
  expect(state().currentArt?.content_id).toBe('MY_F1')
})

test('a matte that was chosen with the remote control appears', async () => {
  let onTv = piece('MY_F4', { matte_id: 'none' })
  const { tvArt, listed, fire } = await open({ tvArt: { getCurrentArt: () => onTv as never } })
  await settle(250)
  onTv = piece('MY_F4', { matte_id: 'modern_navy' })
  fire('walls.onArtChanged', { tvKey: 'salon' })
  await settle(250)
  expect(listed('MY_F4')).toMatchObject([{ matte_id: 'modern_navy' }])
  expect(tvArt.itemSettings.state.get().inScope.get('MY_F4')?.matteId).toBe('modern_navy')
})

test('a photo that was sent after the list was read is added when the TV shows it', async () => {
  const sent = piece('MY_F9', { title: 'New', image_date: '2026:01:02 03:04:05' })
  let onTv = art[4]!
  const { ids, state, fire, callsTo } = await open({ tvArt: { getCurrentArt: () => onTv as never } })
  const show = (content_id: string) =>
    fire('tvArt.onCurrentArtChange', {
      updatedAt: 1,
      tvIp: tv.ip,
      currentArt: { content_id, category_id: 'MY-C0002' },
    })

  // The TV announces the new piece MY_F8, but a request for the current piece still returns the previous one.
  show('MY_F8')
  await settle()
  expect(state().currentArt?.content_id).toBe('MY_F8')
  expect(ids()).toHaveLength(4)

  onTv = sent
  show('MY_F9')
  await settle()
  expect(state().currentArt).toMatchObject({ content_id: 'MY_F9', title: 'New' })
  expect(ids()).toEqual(['MY_F1', 'MY_F2', 'SAM-3', 'MY_F4', 'MY_F9'])
  expect(callsTo('tvArt.getArtList')).toHaveLength(1)
})

test('pictures that the window has sent are added while the previous list stays visible', async () => {
  let onTv = art
  const { tvArt, ids, state } = await open({ tvArt: { getArtList: () => onTv } })
  onTv = [piece('MY_F8'), ...art, piece('MY_F9')]
  const finding = tvArt.refreshList()
  expect(state().isLoading).toBe(false)
  await finding
  expect(ids()).toEqual(['MY_F1', 'MY_F2', 'SAM-3', 'MY_F4', 'MY_F8', 'MY_F9'])
  // Without a connection, `refreshList` does nothing, although the TV's own list has changed.
  tvArt.reloadAllOrPause(false)
  onTv = [piece('MY_F7')]
  await tvArt.refreshList()
  expect(ids()).toHaveLength(6)
})

test('while a phone changes the art, the screen shows what is there, and other pieces stay selected', async () => {
  let onTv = art.slice(0, 3)
  let reads = 0
  let answer = () => {}
  const { tvArt, ids, listed, deselect, fire, callsTo } = await open({
    tvArt: {
      getArtList() {
        const asked = onTv
        return ++reads === 2 ? new Promise((resolve) => (answer = () => resolve(asked))) : asked
      },
      getThumbnail: () => 'picture',
    },
  })
  tvArt.thumbnails.watch('MY_F1', () => {})
  tvArt.thumbnails.request('MY_F1')
  tvArt.setSelectionAndRequestSettings(listed('MY_F1', 'MY_F2'))
  await settle()
  const changed = (...pieces: string[]) => fire('walls.onArtChanged', { tvKey: 'salon', pieces })

  // A phone adds MY_F7, so the list is read again. Meanwhile, the phone deletes MY_F1, but the answer still contains
  // this piece.
  onTv = [...onTv, piece('MY_F7')]
  changed('MY_F7')
  onTv = onTv.filter(({ content_id }) => content_id !== 'MY_F1')
  changed('MY_F1')
  expect(ids()).toEqual(['MY_F2'])
  expect(tvArt.thumbnails.get('MY_F1')).toBeUndefined()
  answer()
  await settle()
  expect(ids()).toEqual(['MY_F2', 'MY_F7'])
  expect(deselect.mock.calls).toEqual([[['MY_F1']]])

  // A new photo gets the id of the deleted piece.
  onTv = [...onTv, piece('MY_F1', { title: 'New' })]
  changed('MY_F1')
  await settle()
  expect(listed('MY_F1')[0]!.title).toBe('New')
  expect(callsTo('tvArt.getThumbnail').filter(([, id]) => id === 'MY_F1')).toHaveLength(2)
})

test('a photo appears although the TV lists it only some seconds after reporting it', async () => {
  let onTv = art
  const { ids, fire } = await open({ tvArt: { getArtList: () => onTv } })
  fire('walls.onArtChanged', { tvKey: 'salon', pieces: ['MY_F9'] })
  await settle(3000)
  onTv = [...art, piece('MY_F9')]
  await settle(60_000)
  expect(ids()).toContain('MY_F9')
})

test('a photo that a phone replaces while the user is asked isn’t deleted, even if the TV lists no dates', async () => {
  const { actions, listed, fire, callsTo } = await open({
    tvArt: { deleteArtList: (_tv, deleted) => ({ deleted: [...deleted], failed: [] }) },
  })
  const deleting = actions.deleteMyPhotosIfConfirmed(listed('MY_F1', 'MY_F4'))
  fire('walls.onArtChanged', { tvKey: 'salon', pieces: ['MY_F1'] })
  await deleting
  expect(callsTo('tvArt.deleteArtList')).toEqual([[tv, ['MY_F4']]])
  expect(said()).toEqual({
    success: ['Deleted 1 item from the TV.'],
    error: ['That piece is no longer on the TV.'],
  })
})

test('after the TV was disconnected, only pieces with a date stay selected, because others may have been replaced', async () => {
  const dated = piece('MY_F5', { image_date: '2026:01:01 10:00:00' })
  const { tvArt, listed, deselect } = await open({ tvArt: { getArtList: () => [...art, dated] } })
  tvArt.setSelectionAndRequestSettings(listed('MY_F1', 'MY_F5'))
  tvArt.reloadAllOrPause(false)
  tvArt.reloadAllOrPause(true)
  await settle()
  expect(deselect.mock.calls).toEqual([[['MY_F1']]])
})

test('a list that can’t be read leaves the last one on the screen', async () => {
  let isOff = false
  const { tvArt, ids, state, fire } = await open({
    tvArt: {
      getArtList() {
        if (isOff) throw new Error('No answer')
        return art
      },
    },
  })
  isOff = true
  for (const read of [() => tvArt.reloadAll(), () => tvArt.refreshList()]) {
    await read()
    expect(state()).toMatchObject({ isLoading: false, isUnreadable: true })
    expect(ids()).toHaveLength(4)
  }
  isOff = false
  fire('walls.onArtChanged', { tvKey: 'salon' })
  await settle()
  expect(state().isUnreadable).toBe(false)
})

test('the art of a TV that lists nothing while it wakes up appears later', async () => {
  let isAwake = false
  const { ids, fire } = await open({ tvArt: { getArtList: () => (isAwake ? art : []) } })
  expect(ids()).toEqual([])
  isAwake = true
  fire('walls.onArtChanged', { tvKey: 'salon' })
  await settle()
  expect(ids()).toHaveLength(4)
})

test('the TV isn’t asked what it shows while nobody sees the window, but once the window is visible again', async () => {
  const { fire, callsTo } = await open()
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  const before = callsTo('tvArt.getCurrentArt').length
  const asked = () => callsTo('tvArt.getCurrentArt').length - before
  fire('walls.onArtChanged', { tvKey: 'salon' })
  await settle()
  expect(asked()).toBe(0)
  hidden.mockRestore()
  document.dispatchEvent(new Event('visibilitychange'))
  await settle()
  expect(asked()).toBe(1)
})

test('the filters request the settings of each photo once, and only while nothing is selected', async () => {
  const { tvArt, listed, callsTo } = await open()
  const asked = () => callsTo('tvArt.getArtItemSettings').map(([, ids]) => ids)
  await settle(249)
  expect(asked()).toEqual([])
  await settle(1)
  expect(asked()).toEqual([['MY_F1', 'MY_F4']])
  const { inScope } = tvArt.itemSettings.state.get()
  expect(['MY_F1', 'MY_F2', 'MY_F4'].map((id) => inScope.get(id)?.filterId)).toEqual(['None', 'Ink', 'None'])

  tvArt.setSelectionAndRequestSettings(listed('MY_F2'))
  tvArt.setScopeAndDeselectAll('store')
  await settle(5000)
  expect(asked().slice(1)).toEqual([['MY_F2'], ['MY_F2']])
  tvArt.setSelectionAndRequestSettings([])
  tvArt.setScopeAndDeselectAll('my_photos')
  await settle(250)
  expect(asked()).toHaveLength(3)
  expect(tvArt.itemSettings.state.get().inScopeStatus).toBe('success')
  expect(callsTo('tvArt.getPhotoFilters')).toHaveLength(1)
  expect(tvArt.itemSettings.state.get().photoFilters).toHaveLength(9)
})

test('a piece whose matte was changed before its photo filter was known is still asked for its filter', async () => {
  const { tvArt, actions, listed, callsTo } = await open({
    tvArt: { applyMatteBulk: (_tv, ids) => ({ updatedContentIds: [...ids], failed: [] }) },
  })
  tvArt.setSelectionAndRequestSettings(listed('MY_F1'))
  await actions.applyMatteToSelected('modern', 'navy')
  tvArt.setSelectionAndRequestSettings([])
  await settle(250)
  expect(callsTo('tvArt.getArtItemSettings').at(-1)![1]).toEqual(['MY_F1', 'MY_F4'])
})

test('a photo can be deleted and get a matte although the TV hasn’t answered what it supports', async () => {
  const { tvArt, listed } = await open({
    tvArt: { getArtItemSettings: () => Promise.reject(new Error('Timeout')) },
  })
  tvArt.setSelectionAndRequestSettings(listed('MY_F1'))
  await settle()
  const { matte, deletableCount } = buildTvArtInspectorState(
    tvArt.selected,
    tvArt.itemSettings.state.get().selected,
  )
  expect([matte.eligibleCount, deletableCount]).toEqual([1, 1])
})
