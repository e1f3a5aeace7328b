import { expect, onTestFinished, test, vi } from 'vitest'
import { startHome } from '../../simulators/home'
import type { TvOptions } from '../../simulators/tv/simulatedTv'
import { eventually } from '../../script/eventually'
import { defaultTimeLimits } from '../tv/timeLimits'
import { createTestHostWithTvs, type TestWindowOptions } from './testHostWindow'

const first = {
  ip: '192.168.77.21',
  name: 'As the window knows it',
  deviceInfo: { id: 'uuid:5f0c1a8e-3d52-4c6b-9e7a-a4307a0b1c15' },
}

async function openWindow(tvs: TvOptions[], options: TestWindowOptions = {}) {
  const home = await startHome({ tvs })
  const window = createTestHostWithTvs(home.lan, options)
  onTestFinished(() => {
    window.close()
    home.stop()
  })
  return { ...window, tvs: home.tvs, tv: home.tvs[0]! }
}

test('the window connects a TV, and gets its state, its art and the host’s key for it', async () => {
  const { tv, ask, heard } = await openWindow([{ kind: 'frame-2022', person: 'allows', pieces: 3 }])
  expect(await ask('tvConnection.getStatus')).toEqual({
    state: 'disconnected',
    ip: null,
    tvKey: null,
    tvName: null,
  })
  await ask('settings.updateTvPreferences', { selectedTVs: [{ ip: first.ip, customName: 'Hallway' }] })
  await ask('tvConnection.connect', first)
  const status = { state: 'authorized', tvKey: first.deviceInfo.id }
  expect(await ask('tvConnection.getStatus')).toMatchObject({ ...status, ip: first.ip, tvName: 'Hallway' })
  expect(heard('tvConnection.onConnectionChange').at(-1)).toMatchObject({
    ...status,
    tv: { customName: 'Hallway' },
  })
  expect(heard('tvConnection.onAuthorizationPrompt').map(({ phase }) => phase)).toEqual([
    'connection_waiting_for_approval',
    'authorization_complete',
  ])

  const list = (await ask('tvArt.getArtList', first)) as Record<string, unknown>[]
  expect(list[0]).toMatchObject({ content_id: 'MY_F0001', display_title: tv.gallery.pieces[0]!.title })
  await ask('tvArt.selectImage', first, 'MY_F0002', 'MY-C0002')
  await ask('tvArt.selectImage', first, 'MY_F0003', 'MY-C0002', false)
  expect(heard('tvArt.onCurrentArtChange')).toMatchObject([
    { tvIp: first.ip, currentArt: { content_id: 'MY_F0002', category_id: 'MY-C0002' } },
  ])
  tv.art.setArtMode(false)
  await eventually(() =>
    expect(heard('tvArtSettings.onArtmodeStatusChange').at(-1)).toMatchObject({
      value: 'off',
      tvIp: first.ip,
    }),
  )
})

test('a selected piece counts as shown if the TV only doesn’t confirm it, but not if the TV has no power', async () => {
  const { tv, ask, heard, saveTvs } = await openWindow([{ kind: 'frame-2022', person: 'allows' }], {
    limits: { answer: 50, probe: 200 },
  })
  await saveTvs(first)
  await ask('tvConnection.connect', first)
  const select = () => ask('tvArt.selectImage', first, 'MY_F0002')
  tv.planAnswer('select_image', { silent: true })
  expect(await select()).toBeNull()
  expect(heard('tvArt.onCurrentArtChange')).toHaveLength(1)

  tv.setPower('off')
  await expect(select()).rejects.toThrow('Not connected to TV')
  expect(heard('tvArt.onCurrentArtChange')).toHaveLength(1)
})

test('changes go to the TV that was named, not to the one that is open', async () => {
  const usual: TvOptions = { kind: 'frame-2022', person: 'allows' }
  const { tvs, ask, saveTvs } = await openWindow([usual, usual])
  const [open, meant] = tvs.map(({ ip }) => ({ ip }))
  await saveTvs(open!, meant!)
  await ask('tvConnection.connect', open)
  await ask('tvArt.selectImage', meant, 'MY_F0002')
  await ask('tvArt.applyMatteBulk', meant, ['MY_F0001'], 'modern_navy')
  await ask('tvArt.setPhotoFilter', meant, 'MY_F0001', 'Ink')
  await ask('tvArt.deleteArtList', meant, ['MY_F0003'])
  await ask('tvArtSettings.setBrightness', meant, 3)
  const isChange = (request: string) => /^(select|change|set|delete)_/.test(request)
  const changes = tvs.map((tv) =>
    tv.receivedRequests().flatMap(({ request }) => (isChange(String(request)) ? [request] : [])),
  )
  expect(changes).toEqual([
    [],
    ['select_image', 'change_matte', 'set_photo_filter', 'delete_image_list', 'set_brightness'],
  ])
})

test('an unreachable TV causes a message box only if the user has asked for it in the window', async () => {
  const { tv, desktop, ask, askAsAssistant } = await openWindow([{}], {
    limits: { probe: 100, probePause: 10 },
    poolLimits: { silence: 100 },
  })
  tv.setPower('off')
  await ask('settings.updateTvPreferences', { selectedTVs: [first] })
  const failure = 'TV is not reachable at 192.168.77.21:8001'
  await expect(askAsAssistant('tvConnection.connect', first)).rejects.toThrow(failure)
  await expect(ask('tvConnection.connect', first, { byItself: true })).rejects.toThrow(failure)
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

  // The request fails although the message box is still open, so that the window can go on with the other pictures.
  vi.spyOn(desktop, 'showMessageBox').mockReturnValue(new Promise(() => {}))
  await expect(ask('image.upload', '/photo.jpg', first)).rejects.toThrow(failure)
})

test('after a user has stopped waiting for a TV, it is no longer woken, unless another send waits for it', async () => {
  const { host, tv, desktop, ask, saveTvs } = await openWindow([{ kind: 'frame-2022', person: 'allows' }], {
    limits: { probe: 100, probePause: 10 },
    poolLimits: { silence: 500 },
  })
  await saveTvs(first)
  tv.setPower('off')
  host.pool.reconnectAfterSleep()
  const stopPackets = vi.fn()
  vi.spyOn(host.tvServices.waker, 'wake').mockReturnValue(stopPackets)
  const [stopped, waiting] = ['one', 'other'].map((waitId) => ask('tvConnection.reach', first, { waitId }))
  await ask('tvConnection.stopWaiting', 'one')
  await expect(stopped).rejects.toThrow('abort')
  expect(stopPackets).toHaveBeenCalledOnce()
  expect(desktop.callsTo('showMessageBox')).toEqual([])

  await expect(waiting).rejects.toThrow('not reachable')
  expect(stopPackets).toHaveBeenCalledTimes(2)
  expect(desktop.callsTo('showMessageBox')).toHaveLength(1)
})

test.each([
  { kind: 'samsung-2025', answer: { supported: true, artMode: 'on' } },
  { kind: 'frame-2019', answer: { supported: true, apiVersion: '0.97' } },
  { kind: 'frame-2024', person: 'denies', answer: { supported: false, reason: 'no-answer' } },
] as const)('whether a $kind shows art', async ({ answer, ...options }) => {
  const { host, tv, ask } = await openWindow([{ person: 'allows', ...options }])
  host.tvServices.limits = { ...defaultTimeLimits, probePause: 10, answer: 100 }
  expect(await ask('tvDiscovery.checkArtMode', { ip: first.ip })).toEqual(answer)
  await eventually(() => expect(tv.channels.clients.size).toBe(0))
  expect(await ask('tvDiscovery.checkArtMode', { ip: '' })).toEqual({ supported: false, reason: 'no-tv' })
})

test('a TV that the user has removed must be paired again', async () => {
  const { host, ask } = await openWindow([{ kind: 'frame-2024', person: 'allows' }])
  const saved = [{ ip: first.ip }, { ip: '192.168.77.22' }]
  await ask('settings.updateTvPreferences', { selectedTVs: saved })
  for (const tv of saved) await host.tvServices.tokens.storeToken(tv, 'a token')
  await ask('settings.updateTvPreferences', { autoReconnectEnabled: false })
  await ask('settings.updateTvPreferences', { selectedTVs: saved.slice(1) })
  const tokens = await Promise.all(saved.map((tv) => host.tvServices.tokens.getStoredToken(tv)))
  expect(tokens).toEqual([null, 'a token'])
})

test('the window gets the list of a TV that lists nothing for a moment after it has woken up', async () => {
  const { tv, ask } = await openWindow([{ kind: 'frame-2022', person: 'allows', pieces: 3 }], {
    limits: { artListFresh: 0, emptyArtList: 1000 },
  })
  tv.behaviour.answers.get_content_list = { fields: { content_list: '[]' } }
  await ask('settings.updateTvPreferences', { selectedTVs: [first] })
  await ask('tvConnection.connect', first)
  setTimeout(() => delete tv.behaviour.answers.get_content_list, 500)
  expect(await ask('tvArt.getArtList', first)).not.toEqual([])
})

test('opening a TV’s screen wakes the TV, even if it still looks connected', async () => {
  const { tv, ask } = await openWindow([{ kind: 'frame-2022', person: 'allows', wakesAfterMs: 0 }], {
    limits: { probe: 100, answer: 100 },
  })
  await ask('settings.updateTvPreferences', { selectedTVs: [first] })
  await ask('tvConnection.connect', first)
  // A TV without power can't tell Orvella that it is gone.
  tv.setPower('off')
  tv.setPower('standby')
  await ask('tvConnection.connect', first, { byItself: true, wakes: true })
  expect(tv.power).toBe('on')
})
