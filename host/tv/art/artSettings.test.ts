import { expect, onTestFinished, test } from 'vitest'
import { startHome } from '../../../simulators/home'
import type { SimulatedTv, TvOptions } from '../../../simulators/tv/simulatedTv'
import { SLIDESHOW_UNSUPPORTED_MESSAGE } from './artCapabilities'
import { slideshowFields } from './artSettings'
import { eventually } from '../../../script/eventually'
import { createTestTvServices } from '../testTvServices'
import type { TvTimeLimits } from '../timeLimits'

const first = { ip: '192.168.77.21', name: 'Living Room' }

async function pair(tv: TvOptions, limits?: Partial<TvTimeLimits>) {
  const home = await startHome({ tvs: [{ person: 'allows', ...tv }] })
  onTestFinished(() => home.stop())
  const link = createTestTvServices(home.lan, limits)
  const connection = await link.connection().pair(first)
  return { connection, limits: link.services.limits, tv: home.tvs[0]! }
}

const asked = (tv: SimulatedTv) => tv.receivedRequests().map(({ request }) => request)

test('a newer TV never gets the requests of older TVs, even after an error', async () => {
  const { connection, tv } = await pair({ kind: 'frame-2022' })
  await eventually(() => expect(connection.settings.whenConnected).not.toBeNull())
  tv.planAnswer('get_slideshow_status', { error: '-1' })
  await expect(connection.settings.getSlideshowStatus()).rejects.toThrow('TV error code: -1')
  // The slideshow shows this category. It must stay when only the interval or the order is changed.
  tv.art.slideshow.category_id = 'MY-C0008'
  await connection.settings.setSlideshowStatus('15', 'shuffled')
  expect(tv.art.slideshow).toEqual({ value: '15', type: 'shuffleslideshow', category_id: 'MY-C0008' })
  expect(new Set(asked(tv))).toEqual(
    new Set(['get_artmode_settings', 'get_slideshow_status', 'set_slideshow_status']),
  )
})

test('an older TV gets the requests of older TVs, and each refused one only once', async () => {
  const { connection, tv } = await pair({
    kind: 'frame-2021',
    answers: { get_motion_timer: { silent: true }, get_motion_sensitivity: { error: '-9' } },
  })
  await eventually(() => expect(connection.settings.whenConnected).not.toBeNull())
  expect(connection.settings.whenConnected?.artmodeSettings).toEqual({
    legacy: true,
    data: [
      { item: 'brightness', value: '5' },
      { item: 'color_temperature', value: '0' },
      { item: 'brightness_sensor_setting', value: 'on' },
    ],
  })
  tv.eventLog.events.length = 0
  await connection.settings.getArtmodeSettings()
  await connection.settings.getSlideshowStatus()
  await connection.settings.setSlideshowStatus('0', 'off')
  expect(asked(tv).sort()).toEqual([
    'get_auto_rotation_status',
    'get_auto_rotation_status',
    'get_brightness',
    'get_brightness_sensor_setting',
    'get_color_temperature',
    'set_auto_rotation_status',
  ])
})

test('an older TV that was too busy to answer still tells all its settings later', async () => {
  const { connection, tv } = await pair({ kind: 'frame-2021' }, { legacyAnswer: 500 })
  await eventually(() => expect(connection.settings.whenConnected?.artmodeSettings?.data).toHaveLength(5))
  const { answers } = tv.behaviour
  const unanswered = ['get_brightness', 'get_color_temperature'].map((name) => [name, { silent: true }])
  tv.behaviour.answers = { ...answers, ...Object.fromEntries(unanswered) }
  expect(await connection.settings.getArtmodeSettings()).toBeNull()
  tv.behaviour.answers = answers
  tv.art.settings.brightness = '2'
  const settings = await connection.settings.getArtmodeSettings()
  expect(settings?.data).toHaveLength(5)
  expect(settings?.data).toContainEqual({ item: 'brightness', value: '2' })
})

test('a missing answer and a refused value don’t lead to the requests of older TVs', async () => {
  const { connection, limits, tv } = await pair(
    {
      kind: 'frame-2022',
      answers: { get_slideshow_status: { silent: true }, get_artmode_settings: { silent: true } },
    },
    { answer: 200 },
  )
  expect(await connection.settings.getSlideshowStatus()).toBeNull()
  expect(await connection.settings.getArtmodeSettings()).toBeNull()
  limits.answer = 5000
  tv.behaviour.answers.get_slideshow_status = { error: '-9' }
  await expect(connection.settings.getSlideshowStatus()).rejects.toThrow('TV error code: -9')
  tv.behaviour.answers.get_slideshow_status = {}
  await expect(connection.settings.setSlideshowStatus('soon', 'sequential')).rejects.toThrow(
    'TV error code: -7',
  )
  expect(asked(tv)).not.toContain('set_auto_rotation_status')
})

test('a TV without a slideshow is asked for it only once', async () => {
  const { connection, tv } = await pair({ kind: 'frame-2022', hasSlideshow: false })
  expect(await connection.settings.getSlideshowStatus()).toEqual({ supported: false })
  const questions = asked(tv).length
  expect(await connection.settings.getSlideshowStatus()).toEqual({ supported: false })
  await expect(connection.settings.setSlideshowStatus('15', 'sequential')).rejects.toThrow(
    SLIDESHOW_UNSUPPORTED_MESSAGE,
  )
  expect(asked(tv)).toHaveLength(questions)
})

test('if a TV doesn’t answer, its last message says whether it is in Art Mode', async () => {
  const { connection, tv } = await pair({ kind: 'frame-2019' }, { answer: 200 })
  const told: string[] = []
  connection.onArtmodeStatusChanged = (value) => told.push(value)
  expect(await connection.settings.getArtmodeStatusOrLastKnown()).toBeNull()
  tv.art.setArtMode(false)
  tv.art.broadcast('art_mode_changed', { status: 'OFF' })
  await eventually(() => expect(told).toEqual(['off']))
  expect(await connection.settings.getArtmodeStatusOrLastKnown()).toMatchObject({
    value: 'off',
    cached: true,
  })
  tv.art.broadcast('art_mode_changed', { status: 'ON' })
  await eventually(() => expect(told).toEqual(['off', 'on']))
  expect(await connection.settings.getArtmodeStatusOrLastKnown()).toMatchObject({ value: 'on', cached: true })

  // The TV may show a film since then, so the last status no longer counts.
  tv.art.broadcast('go_to_standby', {})
  tv.art.broadcast('wakeup', {})
  await eventually(async () => expect(await connection.settings.getArtmodeStatusOrLastKnown()).toBeNull())
  tv.art.broadcast('art_mode_changed', { status: 'ON' })
  await eventually(() => expect(told).toEqual(['off', 'on', 'on']))
  connection.disconnectForGood()
  await connection.connect(first)
  expect(await connection.settings.getArtmodeStatusOrLastKnown()).toBeNull()
  await connection.art.selectImage(tv.gallery.pieces[0]!.contentId)
  expect(await connection.settings.getArtmodeStatusOrLastKnown()).toMatchObject({ value: 'on', cached: true })
})

test('settings are sent in the format that TVs expect', async () => {
  const { connection, tv } = await pair({ kind: 'frame-2022', hangs: 'portrait' })
  await connection.settings.setColorTemperature(-2)
  await connection.settings.setMotionTimer(15)
  await connection.settings.setMotionSensitivity(3)
  await connection.settings.setBrightnessSensor(false)
  expect(tv.art.settings).toMatchObject({
    color_temperature: '-2',
    motion_timer: '15',
    motion_sensitivity: '3',
    brightness_sensor_setting: 'off',
  })
  expect(await connection.settings.getCurrentRotation()).toBe('portrait')
})

test('the motion timer can also be switched off on a TV that refuses 0 minutes', async () => {
  const { connection, tv } = await pair({ kind: 'frame-2024' })
  tv.planAnswer('set_motion_timer', { error: '-7' })
  await connection.settings.setMotionTimer('0')
  expect(tv.art.settings.motion_timer).toBe('off')
  tv.planAnswer('set_motion_timer', { error: '-7' })
  await expect(connection.settings.setMotionTimer('5')).rejects.toThrow('TV error code: -7')
  expect(tv.art.settings.motion_timer).toBe('off')
})

test.each([
  [['0', 'off'], { value: 'off', type: 'slideshow', category_id: 'MY-C0002' }],
  [['OFF', 'shuffled'], { value: 'off', type: 'shuffleslideshow', category_id: 'MY-C0002' }],
  [['15', 'sequential', 'MY-C0003'], { value: '15', type: 'slideshow', category_id: 'MY-C0003' }],
  [[60, 'ShuffleSlideshow'], { value: '60', type: 'shuffleslideshow', category_id: 'MY-C0002' }],
] as const)('the request for a slideshow of %j', ([duration, type, category], fields) => {
  expect(slideshowFields(duration, type, category)).toEqual(fields)
})
