import { join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startHome } from '../../simulators/home'
import type { TvConnectOptions } from '../../shared/bridge/tv'
import type { TvOptions } from '../../simulators/tv/simulatedTv'
import { testFolder } from '../storage/testFolder'
import { soon } from '../testWait'
import { defaultTimeLimits } from '../tv/timeLimits'
import { openTestWindow } from './testWindow'

for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})

const first = { ip: '192.168.77.21', name: 'As the window knows it', deviceInfo: { id: 'a device id' } }

async function openWindow(tvs: TvOptions[]) {
  const home = await startHome({ tvs })
  const window = openTestWindow(home.lan)
  onTestFinished(() => {
    window.close()
    home.stop()
  })
  return { ...window, tv: home.tvs[0]! }
}

test('the window connects a TV, follows the state, and sees its art under the host’s key', async () => {
  const { host, tv, ask, heard } = await openWindow([{ kind: 'frame-2022', person: 'allows', pieces: 3 }])
  expect(await ask('tvConnection.getStatus')).toEqual({
    state: 'disconnected',
    ip: null,
    tvKey: null,
    tvName: null,
    inUse: false,
    neededFor: null,
  })
  await ask('settings.updateTvPreferences', { selectedTVs: [{ ip: first.ip, customName: 'Hallway' }] })
  await ask('tvConnection.connect', first)
  await host.ofWindow.mainConnection!.waitUntilAuthorized(2000)
  const status = { state: 'authorized', tvKey: first.ip, inUse: false }
  expect(await ask('tvConnection.getStatus')).toMatchObject({ ...status, ip: first.ip, tvName: 'Hallway' })
  expect(heard('tvConnection.onConnectionChange').at(-1)).toMatchObject({
    ...status,
    tv: { customName: 'Hallway' },
  })
  expect(heard('tvConnection.onAuthorizationPrompt').map(({ phase }) => phase)).toEqual([
    'connection_waiting_for_approval',
    'authorization_complete',
  ])

  const list = (await ask('tvArt.getArtList')) as Record<string, unknown>[]
  expect(list[0]).toMatchObject({ content_id: 'MY_F0001', display_title: tv.gallery.pieces[0]!.title })
  expect(heard('tvConnection.onMessage')).toEqual([])
  await ask('page.hearsTvMessages', true)
  await ask('tvArt.selectImage', 'MY_F0002', 'MY-C0002')
  expect(heard('tvConnection.onMessage')).not.toEqual([])
  await ask('tvArt.selectImage', 'MY_F0003', 'MY-C0002', false)
  expect(heard('tvArt.onCurrentArtChange')).toMatchObject([
    { tvIp: first.ip, currentArt: { content_id: 'MY_F0002', category_id: 'MY-C0002' } },
  ])
  tv.art.setArtMode(false)
  await soon(() =>
    expect(heard('tvArtSettings.onArtmodeStatusChange').at(-1)).toMatchObject({
      value: 'off',
      tvIp: first.ip,
    }),
  )
})

test('a send to another TV waits for new mats, but takes the connection from a collection sync; no screen does', async () => {
  const { host, tv, ask } = await openWindow([
    { kind: 'frame-2022', person: 'allows', uploadFault: 'never confirms' },
    { kind: 'frame-2022', person: 'allows' },
  ])
  const connection = host.ofWindow.mainConnection!
  const connect = (ip: string, options: TvConnectOptions = { unlessNeeded: true }) =>
    ask('tvConnection.connect', { ip }, null, options)
  await connect(first.ip)
  await connection.waitUntilAuthorized(5000)

  let endMats = () => {}
  void connection.whileInUse('new mats', () => new Promise<void>((resolve) => (endMats = resolve)))
  const picture = join(testFolder(), 'picture.jpg')
  const create = { width: 384, height: 216, channels: 3, background: '#345' } as const
  await sharp({ create }).toFile(picture)
  const send = () => host.uploads.uploadImagePathToTvWithRetry(picture, { ip: first.ip })
  const sync = connection.whileInUse('a collection sync', send, { givesWay: true })
  const isCutOff = expect(sync).rejects.toThrow('Not connected to TV')
  await soon(() => expect(tv.requests('send_image')).toHaveLength(1))

  expect(await connect('192.168.77.22')).toEqual({ success: false, reason: 'needed' })
  expect(await ask('tvConnection.getStatus')).toMatchObject({ ip: first.ip, neededFor: 'new mats' })
  endMats()
  expect(await connect('192.168.77.22', { byItself: true })).toEqual({ success: false, reason: 'needed' })
  await soon(async () => expect(await connect('192.168.77.22')).toMatchObject({ success: true }))
  await isCutOff
})

test('a TV that can’t be reached is told in a box to whoever has asked for it in the window', async () => {
  const { tv, desktop, ask, askAsAssistant } = await openWindow([{}])
  tv.setPower('standby')
  const failure = 'TV is not reachable at 192.168.77.21:8001'
  await expect(askAsAssistant('tvConnection.connect', first)).rejects.toThrow(failure)
  await expect(ask('tvConnection.connect', first, null, { byItself: true })).rejects.toThrow(failure)
  expect(desktop.callsTo('showMessageBox')).toEqual([])
  await expect(ask('tvConnection.connect', first)).rejects.toThrow(failure)
  expect(desktop.callsTo('showMessageBox')).toMatchObject([
    [
      {
        type: 'warning',
        title: 'TV Not Reachable',
        message: "Couldn't reach As the window knows it.",
        detail:
          "Orvella couldn't reach 192.168.77.21:8001.\n\nMake sure the TV is on, connected to the same network, and not asleep, then try again.",
        buttons: ['OK'],
      },
      { id: expect.any(Number) },
    ],
  ])
})

test.each([
  { kind: 'samsung-2025', answer: { supported: true, artMode: 'on' } },
  { kind: 'frame-2019', answer: { supported: true, apiVersion: '0.97' } },
  { kind: 'frame-2024', person: 'denies', answer: { supported: false, reason: 'no-answer' } },
] as const)('whether a $kind shows art', async ({ answer, ...options }) => {
  const { host, tv, ask } = await openWindow([{ person: 'allows', ...options }])
  host.tvLink.limits = { ...defaultTimeLimits, probePause: 10, answer: 100 }
  expect(await ask('tvDiscovery.checkArtMode', { ip: first.ip })).toEqual(answer)
  await soon(() => expect(tv.channels.clients.size).toBe(0))
  expect(await ask('tvDiscovery.checkArtMode', { ip: '' })).toEqual({ supported: false, reason: 'no-tv' })
})

test('a TV that is no longer saved pairs afresh', async () => {
  const { host, ask } = await openWindow([{ kind: 'frame-2024', person: 'allows' }])
  const saved = [{ ip: first.ip }, { ip: '192.168.77.22' }]
  await ask('settings.updateTvPreferences', { selectedTVs: saved })
  for (const tv of saved) await host.tvLink.tokens.storeToken(tv, 'a token')
  await ask('settings.updateTvPreferences', { autoReconnectEnabled: false })
  await ask('settings.updateTvPreferences', { selectedTVs: saved.slice(1) })
  const tokens = await Promise.all(saved.map((tv) => host.tvLink.tokens.getStoredToken(tv)))
  expect(tokens).toEqual([null, 'a token'])
})
