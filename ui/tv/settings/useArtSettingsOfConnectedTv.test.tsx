// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../../shared/bridge/fake'
import type { SlideshowStatus } from '../../../shared/bridge/tv'
import { installTestBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'
import { ArtSettingsPanel } from './ArtSettingsPanel'
import { parseReportedArtSettings, parseSlideshowSettings } from './artSettingsValues'
import { useArtSettingsOfConnectedTv } from './useArtSettingsOfConnectedTv'

const salon: WindowTv = { ip: '10.0.0.1', deviceKey: 'salon' }
const hall: WindowTv = { ip: '10.0.0.2', deviceKey: 'hall' }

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
])('the settings %j are read as %j', (answer, values) => {
  expect(parseReportedArtSettings(answer)).toEqual(values)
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
])('the slideshow status %j is read as %j', (status, values) => {
  expect(parseSlideshowSettings(status)).toEqual(values)
})

const host = (tvArtSettings: FakeAnswers['tvArtSettings'] = {}) => {
  const fake = createFakeBridge({
    tvArtSettings: {
      getArtmodeSettings: () => ({ data: [{ item: 'brightness', value: '7' }] }),
      getSlideshowStatus: () => ({ value: 'off' }),
      setBrightness: () => null,
      setSlideshowStatus: () => null,
      ...tvArtSettings,
    },
  })
  installTestBridge(fake.bridge)
  return fake
}

async function open(tvArtSettings: FakeAnswers['tvArtSettings'] = {}) {
  const fake = host(tvArtSettings)
  const hook = renderHook(() => useArtSettingsOfConnectedTv(salon))
  await settle()
  return { ...fake, ...hook, panel: () => hook.result.current }
}

const settle = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
const failed = vi.spyOn(toast, 'error')

beforeEach(() => {
  vi.useFakeTimers()
  failed.mockClear()
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('if one of the two requests fails or isn’t answered, the answer to the other is still shown', async () => {
  const fail = () => {
    throw new Error('Busy')
  }
  const first = await open({ getSlideshowStatus: fail })
  expect(first.panel().values).toMatchObject({ brightness: 7, hasSlideshow: true })
  expect(failed).not.toHaveBeenCalled()
  const second = await open({ getArtmodeSettings: fail, getSlideshowStatus: () => ({ value: '15' }) })
  expect(second.panel()).toMatchObject({ isLoading: false, values: { slideshowOn: true } })
  expect(failed).toHaveBeenCalledWith('Failed to load art settings')
  await open({ getArtmodeSettings: () => null })
  expect(failed).toHaveBeenCalledTimes(2)
})

test('a dragged slider sends its last value, also when the panel closes', async () => {
  const { panel, callsTo, unmount } = await open()
  for (const value of [5, 6, 8]) {
    act(() => panel().setBrightness(value))
    await settle(300)
  }
  expect(panel().values.brightness).toBe(8)
  await settle(200)
  expect(callsTo('tvArtSettings.setBrightness')).toEqual([[salon, 8]])
  act(() => panel().setBrightness(3))
  unmount()
  expect(callsTo('tvArtSettings.setBrightness')).toEqual([
    [salon, 8],
    [salon, 3],
  ])
})

test('a delayed slider value goes to the TV for which it was moved, even if the panel shows another TV', async () => {
  const levels: Record<string, string> = { [salon.ip]: '7', [hall.ip]: '2' }
  const { callsTo } = host({
    getArtmodeSettings: ({ ip }) => ({ data: [{ item: 'brightness', value: levels[ip] }] }),
  })
  const panel = (tv: WindowTv) => <ArtSettingsPanel tv={tv} availability="ready" />
  const { rerender } = render(panel(salon))
  const slider = () => screen.getByRole<HTMLInputElement>('slider', { name: 'Brightness' })
  const moveTo = (value: string) => fireEvent.change(slider(), { target: { value } })
  await settle()
  moveTo('9')
  rerender(panel(hall))
  await settle()
  expect(slider().value).toBe('2')
  moveTo('3')
  await settle(500)
  expect(callsTo('tvArtSettings.setBrightness')).toEqual([
    [salon, 9],
    [hall, 3],
  ])
})

test('a setting that the TV refuses returns to its previous value, unless the user has chosen another one', async () => {
  const { panel } = await open({
    setMotionSensitivity: async (_tv, value) => {
      if (value === '3') throw new Error('No')
      return null
    },
  })
  act(() => panel().setMotionSensitivity('3'))
  expect(panel().values.motionSensitivity).toBe('3')
  await settle()
  expect(panel().values.motionSensitivity).toBe('2')
  expect(failed).toHaveBeenCalledWith('Failed to set motion sensitivity')
  act(() => panel().setMotionSensitivity('3'))
  act(() => panel().setMotionSensitivity('1'))
  await settle()
  expect(panel().values.motionSensitivity).toBe('1')
})

test('interval and order of the slideshow are sent in one request', async () => {
  const { panel, callsTo } = await open()
  act(() => panel().setSlideshowOn(true))
  act(() => panel().setShuffle(false))
  act(() => panel().setSlideshowInterval('15'))
  act(() => panel().setSlideshowOn(false))
  expect(callsTo('tvArtSettings.setSlideshowStatus')).toEqual([
    [salon, '60', 'shuffled'],
    [salon, '60', 'sequential'],
    [salon, '15', 'sequential'],
    [salon, '0', 'off'],
  ])
})
