import { setTimeout as pause } from 'node:timers/promises'
import { readdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startHome } from '../../simulators/home'
import type { SimulatedTv, TvOptions } from '../../simulators/tv/simulatedTv'
import { eventually } from '../../script/eventually'
import { createTestHostWithTvs } from './testHostWindow'

const tvKey = 'uuid:5f0c1a8e-3d52-4c6b-9e7a-a4307a0b1c15'
/**
 * The TV's record as the window sends it with requests. It has the device id, while the saved record at first has only
 * the address.
 */
const known = { ip: '192.168.77.21', name: 'Living Room', deviceInfo: { id: tvKey } }

async function openWindow(tv: TvOptions) {
  const home = await startHome({ tvs: [{ kind: 'frame-2022', person: 'allows', ...tv }] })
  const window = createTestHostWithTvs(home.lan)
  onTestFinished(() => {
    window.close()
    home.stop()
  })
  await window.ask('settings.updateTvPreferences', { selectedTVs: [{ ip: known.ip }] })
  return { ...window, tv: home.tvs[0]! }
}

const wasWoken = ({ eventLog }: SimulatedTv) => eventLog.events.some(({ what }) => what === 'wake')

test('saved TVs are connected until the user removes them', async () => {
  const { host, ask, heard } = await openWindow({ hangs: 'portrait' })
  await eventually(() => expect(host.settings.current().tv.selectedTVs[0]?.orientation).toBe('portrait'))
  expect(host.pool.getConnectionIfReady(tvKey)?.connection.getLastTvKey()).toBe(tvKey)
  expect(await ask('walls.getCurrentArt', tvKey)).toMatchObject({ artMode: 'on' })
  await ask('settings.updateTvPreferences', { selectedTVs: [] })
  expect(await ask('walls.getStatus')).toEqual([])
  expect(heard('walls.onTvState').at(-1)).toEqual({ tvKey, state: 'removed' })
  await expect(ask('tvConnection.reach', known)).rejects.toThrow('Not connected to TV')
})

test('a TV that was turned on its mount is noticed when it is reached, unless the user has chosen its orientation', async () => {
  const { host, tv, ask } = await openWindow({ hangs: 'landscape' })
  const saved = () => host.settings.current().tv.selectedTVs[0]!
  await host.settings.updatePicturePreferences({})
  await ask('tvConnection.reach', known)
  expect(saved().orientation).toBe('landscape')
  tv.behaviour.hangs = 'portrait'
  await ask('tvConnection.reach', known)
  expect(saved().orientation).toBe('portrait')
  await ask('settings.updateTvPreferences', {
    selectedTVs: [{ ...saved(), orientation: 'portrait', orientationOverride: 'portrait' }],
  })
  tv.behaviour.hangs = 'landscape'
  await ask('tvConnection.reach', known)
  expect(saved()).toMatchObject({ orientation: 'portrait', reportedOrientation: 'landscape' })
})

test('after an update, a TV and its wall stay upright until the page has told that the user has chosen this', async () => {
  const { host, ask } = await openWindow({ hangs: 'landscape' })
  const { settings } = host
  const panel = { x: 0, y: 0, sizeInches: 43, orientation: 'portrait' as const }
  const panels = [
    { ...panel, tvKey },
    { ...panel, tvKey: 'other', x: 80 },
  ]
  await settings.updateTvPreferences({
    selectedTVs: [{ ...settings.current().tv.selectedTVs[0]!, orientation: 'portrait' }],
  })
  await settings.replaceWalls([{ id: 'wall', name: 'Wall', gapCm: 5, bezel: 'gray', panels }])
  await ask('tvConnection.reach', known)
  const [saved] = settings.current().tv.selectedTVs
  expect(saved).toMatchObject({ orientation: 'portrait', reportedOrientation: 'landscape' })
  expect(settings.current().walls[0]!.panels).toEqual(panels)
})

test('a TV that somebody has switched off stays off when the window is opened again, but wakes when the user opens the TV', async () => {
  const { host, tv, ask } = await openWindow({})
  await ask('tvConnection.reach', known)
  await eventually(() => expect(host.tvServices.waker.getMac({ deviceKey: tvKey })).not.toBeNull())
  tv.setPower('standby')
  await eventually(() => expect(host.tvConnections.isConnected(known)).toBe(false))

  const reopened = { byItself: true, wakes: false }
  await expect(ask('tvConnection.connect', known, reopened)).rejects.toThrow('Not connected to TV')
  await ask('walls.retryOffline', [tvKey], { wakes: false })
  await pause(300)
  expect(wasWoken(tv)).toBe(false)
  await ask('tvConnection.connect', known, { byItself: true, wakes: true })
  expect(tv.power).toBe('on')
})

test.each([
  {
    start: 'the system starts Orvella at login',
    wasOpenedAtLogin: true,
    autoReconnectEnabled: true,
    wakes: false,
  },
  {
    start: 'a person starts it with "Auto-Reconnect"',
    wasOpenedAtLogin: false,
    autoReconnectEnabled: true,
    wakes: true,
  },
  { start: 'a person starts it without', wasOpenedAtLogin: false, autoReconnectEnabled: false, wakes: false },
])(
  'the primary TV is off when Orvella starts, and is woken: $wakes, because $start',
  async ({ wasOpenedAtLogin, autoReconnectEnabled, wakes }) => {
    const { host, tv, ask, close } = await openWindow({})
    await ask('tvConnection.reach', known)
    await eventually(() => expect(host.tvServices.waker.getMac({ deviceKey: tvKey })).not.toBeNull())
    await ask('settings.updateTvPreferences', { primaryTvIp: known.ip, autoReconnectEnabled })
    close()
    tv.setPower('standby')

    const restarted = createTestHostWithTvs(host.lan, {
      root: dirname(host.desktop.paths.userData),
      loginItem: { wasOpenedAtLogin },
    })
    onTestFinished(() => restarted.close())
    if (wakes) return eventually(() => expect(tv.power).toBe('on'))
    await pause(2000)
    expect(wasWoken(tv)).toBe(false)
    await restarted.ask('tvConnection.reach', known)
    expect(tv.power).toBe('on')
  },
)

test('after a refusal, a TV asks for permission again only on the user’s request, over the same connection', async () => {
  const { host, tv, ask } = await openWindow({ person: 'ask' })
  await eventually(() => expect(tv.pairing.promptingClient).not.toBeNull())
  tv.denyCurrentOrNextClient()
  await eventually(() => expect(host.tvServices.tokens.hasRefused({ deviceKey: tvKey })).toBe(true))
  const byItself = ask('tvConnection.connect', known, { byItself: true })
  await expect(byItself).rejects.toThrow('Not connected to TV')
  expect(tv.pairing.promptingClient).toBeNull()

  const connecting = ask('tvConnection.connect', known)
  await eventually(() => expect(tv.pairing.promptingClient).not.toBeNull())
  tv.allowCurrentOrNextClient()
  await connecting
  expect(tv.channels.clients.size).toBe(1)
})

test('a thumbnail is fetched once, can be read while the TV is off, and is deleted with its piece', async () => {
  const { host, desktop, tv, ask } = await openWindow({})
  await ask('tvConnection.reach', known)
  const [{ image_date: version }] = (await ask('tvArt.getArtList', known)) as [{ image_date: string }]
  const picture = await ask('tvArt.getThumbnail', known, 'MY_F0001', { version })
  expect(picture).toMatch(/^data:image\/jpeg;base64,/)
  await eventually(async () => expect(await ask('tvArt.listCachedThumbnails', known)).toHaveLength(1))
  expect(readdirSync(join(desktop.paths.userData, 'tv_thumbnails'))).toEqual([tvKey.replace(':', '_')])

  const asked = tv.receivedRequests('get_thumbnail_list').length
  expect(await ask('tvArt.getThumbnail', known, 'MY_F0001', { version })).toBe(picture)
  expect(tv.receivedRequests('get_thumbnail_list')).toHaveLength(asked)
  expect(await ask('tvArt.getThumbnail', known, 'MY_F0001', { version, fresh: true })).toBe(picture)
  expect(tv.receivedRequests('get_thumbnail_list')).toHaveLength(asked + 1)

  tv.setPower('off')
  tv.servers.cutAllConnections()
  await eventually(() => expect(host.tvConnections.isConnected(known)).toBe(false))
  await expect(ask('tvArt.getThumbnail', known, 'MY_F0001', { version })).rejects.toThrow('Not connected')
  // The renewed thumbnail is stored in the background, so it may not be in the cache yet.
  await eventually(async () =>
    expect(await ask('tvArt.getCachedThumbnail', known, 'MY_F0001', version)).toBe(picture),
  )
  tv.setPower('on')
  await ask('tvConnection.reach', known)
  await ask('tvArt.deleteArtList', known, ['MY_F0001'])
  expect(await ask('tvArt.getThumbnailCacheStats')).toEqual({ sizeBytes: 0, count: 0 })
})
