// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../../shared/bridge/fake'
import type { SlideshowStatus, TvConnectionState } from '../../../shared/bridge/tv'
import { installBridge } from '../../bridge'
import { readArtmodeSettings, readSlideshow, useArtSettings } from './useArtSettings'

const tvIp = '10.0.0.1'

test.each([
  [
    {
      data: [
        { item: 'brightness', value: '7' },
        { item: 'motion_timer', value: 'off' },
      ],
    },
    { brightness: 7, motionTimer: '0' },
  ],
  [{ data: '[{"setting":"brightness_sensor_setting","value":"on"}]' }, { nightMode: true }],
  [{ data: '[{"setting"' }, {}],
  [
    { brightness: 'abc', color_temperature: '', motion_sensitivity: 3 },
    { brightness: 5, colorTone: 0, motionSensitivity: '3' },
  ],
  [null, {}],
])('a TV that answers %j has %j', (answer, values) => {
  expect(readArtmodeSettings(answer)).toEqual(values)
})

test.each<[SlideshowStatus | null, object]>([
  [{ supported: false }, { hasSlideshow: false }],
  [
    { value: 'off', type: 'slideshow' },
    { hasSlideshow: true, slideshowOn: false, shuffle: false },
  ],
  [
    { duration: '30', type: 'shuffleslideshow' },
    { hasSlideshow: true, slideshowOn: true, slideshowInterval: '30', shuffle: true },
  ],
  [null, {}],
])('the slideshow %j is %j', (status, values) => {
  expect(readSlideshow(status)).toEqual(values)
})

async function open(tvArtSettings: FakeAnswers['tvArtSettings'] = {}, ip = tvIp) {
  const fake = createFakeBridge({
    tvConnection: {
      getStatus: () => ({
        state: 'authorized',
        ip,
        tvKey: null,
        tvName: null,
        inUse: false,
        neededFor: null,
      }),
    },
    tvArtSettings: {
      getCachedArtSettings: () => null,
      getArtmodeSettings: () => ({ data: [{ item: 'brightness', value: '7' }] }),
      getSlideshowStatus: () => ({ value: 'off' }),
      setBrightness: () => null,
      setSlideshowStatus: () => null,
      ...tvArtSettings,
    },
  })
  installBridge(fake.bridge)
  const hook = renderHook(() => useArtSettings(tvIp))
  await settle()
  const move = (state: TvConnectionState, to: string) =>
    act(() =>
      fake.fire('tvConnection.onConnectionChange', { state, tv: { ip: to }, tvKey: null, inUse: false }),
    )
  return { ...fake, ...hook, panel: () => hook.result.current, move }
}

const settle = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
const failed = vi.spyOn(toast, 'error')

beforeEach(() => {
  vi.useFakeTimers()
  failed.mockClear()
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('only a connection to this TV shows settings, and each time anew', async () => {
  const { panel, callsTo, move } = await open({}, '10.0.0.2')
  expect(panel()).toMatchObject({ availability: 'none', isLoading: false })
  expect(callsTo('tvArtSettings.getArtmodeSettings')).toHaveLength(0)
  move('authorized', tvIp)
  expect(panel().isLoading).toBe(true)
  await settle()
  expect(panel()).toMatchObject({ availability: 'ready', isLoading: false, values: { brightness: 7 } })
})

test('one answer that fails leaves the other', async () => {
  const fail = () => {
    throw new Error('Busy')
  }
  const first = await open({ getSlideshowStatus: fail })
  expect(first.panel().values).toMatchObject({ brightness: 7, hasSlideshow: true })
  expect(failed).not.toHaveBeenCalled()
  const second = await open({ getArtmodeSettings: fail, getSlideshowStatus: () => ({ value: '15' }) })
  expect(second.panel()).toMatchObject({ isLoading: false, values: { slideshowOn: true } })
  expect(failed).toHaveBeenCalledWith('Failed to load art settings')
})

test('a dragged slider sends its last value, also when the panel closes', async () => {
  const { panel, callsTo, unmount } = await open()
  for (const value of [5, 6, 8]) {
    act(() => panel().setBrightness(value))
    await settle(300)
  }
  expect(panel().values.brightness).toBe(8)
  await settle(200)
  expect(callsTo('tvArtSettings.setBrightness')).toEqual([[8]])
  act(() => panel().setBrightness(3))
  unmount()
  expect(callsTo('tvArtSettings.setBrightness')).toEqual([[8], [3]])
})

test("a value that still waits isn't set on the TV to which the connection has moved", async () => {
  const { panel, callsTo, move } = await open()
  act(() => panel().setBrightness(3))
  move('authorized', '10.0.0.2')
  await settle(500)
  expect(callsTo('tvArtSettings.setBrightness')).toHaveLength(0)
  expect(failed).toHaveBeenCalledWith('Failed to set brightness')
})

test('a refused change goes back to what was there', async () => {
  const { panel } = await open({
    setMotionSensitivity: () => {
      throw new Error('No')
    },
  })
  act(() => panel().setMotionSensitivity('3'))
  expect(panel().values.motionSensitivity).toBe('3')
  await settle()
  expect(panel().values.motionSensitivity).toBe('2')
  expect(failed).toHaveBeenCalledWith('Failed to set motion sensitivity')
})

test('the slideshow is one request with interval and order', async () => {
  const { panel, callsTo } = await open()
  act(() => panel().setSlideshowOn(true))
  act(() => panel().setShuffle(false))
  act(() => panel().setSlideshowInterval('15'))
  act(() => panel().setSlideshowOn(false))
  expect(callsTo('tvArtSettings.setSlideshowStatus')).toEqual([
    ['60', 'shuffled'],
    ['60', 'sequential'],
    ['15', 'sequential'],
    ['0', 'off'],
  ])
})
