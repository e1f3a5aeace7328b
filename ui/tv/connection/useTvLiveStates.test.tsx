// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../../shared/bridge/fake'
import type { AppSettings } from '../../../shared/bridge/settings'
import type { PooledTvArt, PooledTvStatus } from '../../../shared/bridge/tv'
import { installTestBridge } from '../../bridge'
import { useTvStatusFeed } from '../inspector/useTvStatusFeed'
import { useTvLiveStates } from './useTvLiveStates'

const art = (thumbnail: string | null): PooledTvArt => ({
  contentId: 'MY_F0001',
  version: null,
  categoryId: 'MY-C0002',
  thumbnail,
  artMode: 'on',
})

function pool(tvs: PooledTvStatus[], walls: FakeAnswers['walls'] = {}) {
  const fake = createFakeBridge({
    walls: { getStatus: () => tvs, getCurrentArt: () => art('picture'), ...walls },
    settings: {
      get: () => ({ tv: {} }) as AppSettings,
      updateTvPreferences: () => ({}) as AppSettings,
    },
  })
  installTestBridge(fake.bridge)
  return fake
}

const settle = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  localStorage.clear()
})

test('a TV is asked once for its current piece, however many components show it', async () => {
  const { callsTo, fire } = pool([
    { tvKey: 'a', state: 'authorized' },
    { tvKey: 'b', state: 'connecting' },
  ])
  const sidebar = renderHook(() => useTvLiveStates())
  await settle()
  const wall = renderHook(() => useTvLiveStates())
  const withoutArt = renderHook(() => useTvLiveStates({ withArt: false }))
  await settle()
  expect(callsTo('walls.getCurrentArt')).toEqual([['a']])
  expect(wall.result.current).toEqual({
    a: { state: 'authorized', ...art('picture') },
    b: { state: 'connecting' },
  })
  expect(withoutArt.result.current).toEqual({ a: { state: 'authorized' }, b: { state: 'connecting' } })

  act(() => fire('walls.onArtChanged', { tvKey: 'b' }))
  act(() => fire('walls.onTvState', { tvKey: 'a', state: 'removed' }))
  await settle()
  expect(callsTo('walls.getCurrentArt')).toEqual([['a'], ['b']])
  expect(Object.keys(sidebar.result.current)).toEqual(['b'])
})

test('no TV is asked for its current piece while no component shows it', async () => {
  const { callsTo, fire } = pool([{ tvKey: 'a', state: 'authorized' }])
  renderHook(() => useTvLiveStates({ withArt: false }))
  await settle()
  act(() => fire('walls.onArtChanged', { tvKey: 'a' }))
  expect(callsTo('walls.getCurrentArt')).toHaveLength(0)
  renderHook(() => useTvLiveStates())
  expect(callsTo('walls.getCurrentArt')).toHaveLength(1)
})

test('a missing thumbnail is requested three more times', async () => {
  const { callsTo } = pool([{ tvKey: 'a', state: 'authorized' }], {
    getCurrentArt: () => art(null),
  })
  const { result, unmount } = renderHook(() => useTvLiveStates())
  for (const requests of [1, 2, 3, 4, 4]) {
    await settle(requests === 1 ? 0 : 2500)
    expect(callsTo('walls.getCurrentArt')).toHaveLength(requests)
  }
  expect(result.current.a).toMatchObject({ contentId: 'MY_F0001', thumbnail: null })
  unmount()
})

test('no TV is asked while nobody sees the window, and each one is asked when it is seen again', async () => {
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  const { callsTo, fire } = pool([{ tvKey: 'a', state: 'authorized' }])
  const tv = { ip: '10.0.0.1', deviceKey: 'a' }
  renderHook(() => useTvLiveStates())
  renderHook(() => useTvStatusFeed(tv, { isUsable: true, areSettingsOpen: false }))
  await settle(90_000)
  act(() => fire('walls.onArtChanged', { tvKey: 'a' }))
  const asked = () =>
    [callsTo('walls.getCurrentArt'), callsTo('tvArtSettings.getArtmodeStatus')].map(({ length }) => length)
  expect(asked()).toEqual([0, 0])
  hidden.mockReturnValue(false)
  act(() => void document.dispatchEvent(new Event('visibilitychange')))
  expect(asked()).toEqual([1, 1])
})
