import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished, test } from 'vitest'
import { artworkFromRecord } from '../../shared/artwork/artworkRecords'
import type { DiscoveredTv, TvRecord } from '../../shared/bridge/tv'
import type { UploadResult } from '../../shared/bridge/sending'
import { startAccountServer } from '../../simulators/account/accountServer'
import { startSession } from '../../simulators/account/sessions'
import { startHome } from '../../simulators/home'
import type { TvOptions } from '../../simulators/tv/simulatedTv'
import { createTestHostWithTvs, type TestWindowOptions } from '../bridge/testHostWindow'
import { testFolder } from '../storage/testFolder'
import { eventually } from '../../script/eventually'

const FIRST_TV_ID = 'uuid:5f0c1a8e-3d52-4c6b-9e7a-a4307a0b1c15'
const hills = artworkFromRecord({ id: 7, source: 'met', title: 'Hills' })
const sea = artworkFromRecord({ id: 8, source: 'met', title: 'Sea' })

/** Simulates two TVs, saves them for a signed-in user, and connects them. */
async function start(tv: TvOptions = {}) {
  const usual: TvOptions = { kind: 'frame-2022', person: 'allows', pieces: 2, ...tv }
  const [home, account] = await Promise.all([
    startHome({ tvs: [usual, usual] }),
    startAccountServer({ people: [{ email: 'ada@example.com' }] }),
  ])
  const window = createTestHostWithTvs(home.lan, { accountServer: account.origin })
  onTestFinished(async () => {
    window.close()
    home.stop()
    await account.close()
  })
  const { host, ask } = window
  const ada = account.person('ada@example.com')
  host.account.setSession({ id: ada.id, email: ada.email }, startSession(account.state, ada, 60).access_token)
  const found = (await Promise.all(home.tvs.map(({ ip }) => ask('tvDiscovery.discoverByIP', ip)))) as [
    DiscoveredTv,
    DiscoveredTv,
  ]
  const [first, second]: [TvRecord, TvRecord] = found
  await window.saveTvs(first, second)
  const [livingRoom, bedroom] = home.tvs as [(typeof home.tvs)[0], (typeof home.tvs)[0]]
  return {
    ...{ ...window, ada, first, second, livingRoom, bedroom },
    savedTvs: () => host.settings.current().tv.selectedTVs.map(({ deviceKey, ip }) => [deviceKey, ip]),
    addressOf: (tv: TvRecord) => host.tvConnections.to(tv).currentTv?.ip,
    /** Lets the two TVs exchange their addresses, as a router may do after a power cut. */
    async exchangeAddresses() {
      const { ip } = livingRoom
      livingRoom.changeIp(bedroom.ip)
      bedroom.changeIp(ip)
      for (const tv of home.tvs) tv.servers.cutAllConnections()
      await eventually(() => expect(found.some((tv) => host.tvConnections.isConnected(tv))).toBe(false))
    },
  }
}

async function pictureFile(background: string): Promise<string> {
  const path = join(testFolder(), 'picture.jpg')
  const create = { width: 384, height: 216, channels: 3, background } as const
  writeFileSync(path, await sharp({ create }).jpeg().toBuffer())
  return path
}

test('after two TVs have exchanged addresses, pictures reach the right one, and the saved addresses are corrected', async () => {
  const { first, second, livingRoom, bedroom, ada, savedTvs, addressOf, ...home } = await start()
  const { ask, host, heard, exchangeAddresses } = home
  const send = (path: string, artwork = hills) =>
    ask('image.upload', path, first, artwork) as Promise<UploadResult>
  const [early, late] = [await pictureFile('#345'), await pictureFile('#543')]
  const { content_id: earlyId } = await send(early)

  await exchangeAddresses()
  const { content_id: lateId } = await send(late, sea)
  expect(livingRoom.gallery.pieces.map(({ contentId }) => contentId).slice(-2)).toEqual([earlyId, lateId])
  expect(bedroom.gallery.pieces).toHaveLength(2)
  expect(await send(early)).toMatchObject({ skippedDuplicate: true })

  const exchanged = [
    [first.deviceInfo!.id, second.ip],
    [second.deviceInfo!.id, first.ip],
  ]
  expect(savedTvs()).toEqual(exchanged)
  expect((await host.settings.getPrimaryTv())?.deviceKey).toBe(first.deviceInfo!.id)
  expect(heard('settings.onTvsChanged')).not.toHaveLength(0)
  await eventually(() =>
    expect(ada.tvList.tvs.map(({ deviceKey, ip }) => [deviceKey, ip])).toEqual(exchanged),
  )

  await ask('tvConnection.reach', second)
  expect(savedTvs()).toEqual(exchanged)
  expect([addressOf(first), addressOf(second)]).toEqual([livingRoom.ip, bedroom.ip])
})

test('a TV gets one picture at a time, also from callers who know its old address', async () => {
  const { first, livingRoom, host, ask, exchangeAddresses } = await start({ confirmAfterMs: 50 })
  await exchangeAddresses()
  await ask('tvConnection.reach', first)
  const files = [await pictureFile('#345'), await pictureFile('#543')]
  const records = [first, host.tvConnections.savedRecordOrGiven(first)]
  await Promise.all(files.map((file, i) => host.uploads.sendUnlessOnTv(file, records[i]!)))
  const steps = livingRoom.eventLog.events.flatMap(({ what, request }) =>
    what === 'picture' || request?.request === 'send_image' ? [what] : [],
  )
  expect(steps).toEqual(['request', 'picture', 'request', 'picture'])
})

test('the connected TV stays the same when it gets a new address', async () => {
  const { first, second, livingRoom, bedroom, ask, connectSavedTvs, savedTvs } = await start()
  await ask('tvConnection.connect', first)
  livingRoom.changeIp(second.ip)
  bedroom.changeIp(first.ip)
  bedroom.servers.cutAllConnections()
  await eventually(async () => {
    await ask('tvConnection.reach', second)
    expect(savedTvs()[1]).toEqual([second.deviceInfo!.id, first.ip])
  })
  await connectSavedTvs()
  expect(await ask('tvConnection.getStatus')).toMatchObject({ state: 'authorized', ip: livingRoom.ip })
})

test('data stored by address follows the TVs if another computer has corrected the addresses first', async () => {
  const { ada, first, second, host, ask, heard, exchangeAddresses } = await start()
  const path = await pictureFile('#345')
  const send = () => ask('image.upload', path, first, hills)
  await send()
  await eventually(() => expect(ada.tvList.tvs).toHaveLength(2))

  await exchangeAddresses()
  const [one, other] = ada.tvList.tvs
  ada.tvList.tvs = [
    { ...one, ip: second.ip },
    { ...other, ip: first.ip },
  ]
  await host.scheduler.setSessionUser({ id: ada.id, email: ada.email })
  await host.accountDataSync.syncAll()
  expect(heard('settings.onTvsChanged')).not.toHaveLength(0)
  expect(await send()).toMatchObject({ skippedDuplicate: true })
})

test('a connected TV stays connected when the account has an address of another home', async () => {
  const { ada, first, host } = await start()
  await eventually(() => expect(ada.tvList.tvs).toHaveLength(2))
  await host.accountDataSync.settled()
  ada.tvList.tvs = ada.tvList.tvs.map((tv) => ({ ...tv, ip: '192.168.77.99', customName: 'Salon' }))
  await host.scheduler.setSessionUser({ id: ada.id, email: ada.email })
  await host.accountDataSync.syncAll()
  expect(host.tvConnections.savedRecordOrGiven(first)).toMatchObject({ ip: first.ip, customName: 'Salon' })
  expect(host.tvConnections.isConnected(first)).toBe(true)
})

test('newer TVs don’t ask their viewer again after they have exchanged addresses', async () => {
  const { first, second, livingRoom, bedroom, ask, exchangeAddresses } = await start({ kind: 'frame-2024' })
  await exchangeAddresses()
  await Promise.all([first, second].map((tv) => ask('tvConnection.reach', tv)))
  const prompts = [livingRoom, bedroom].map(({ eventLog }) =>
    eventLog.events.filter(({ what }) => what === 'prompt'),
  )
  expect(prompts.map(({ length }) => length)).toEqual([1, 1])
})

test('a saved TV that a scan finds at a new address is connected there, and keeps its records', async () => {
  const { first, livingRoom, ask, savedTvs, connectSavedTvs } = await start()
  const send = async (path: string) => ask('image.upload', path, first, hills)
  const path = await pictureFile('#345')
  await send(path)
  livingRoom.changeIp('192.168.77.55')
  livingRoom.servers.cutAllConnections()
  await ask('tvDiscovery.discoverByIP', livingRoom.ip)
  await eventually(() => expect(savedTvs()[0]).toEqual([first.deviceInfo!.id, livingRoom.ip]))
  await connectSavedTvs()
  expect(await send(path)).toMatchObject({ skippedDuplicate: true })
})

test('data that an earlier version has stored under a TV’s address is found after the start', async () => {
  const { first, host, ask } = await start()
  const path = await pictureFile('#345')
  await ask('image.upload', path, first, hills)
  const tvKey = first.deviceInfo!.id!
  await host.tvDataStores.changeTvKey(tvKey, first.ip)
  expect(await ask('tvTracking.getStatuses', [hills])).toEqual([{ tvs: [] }])
  await host.tvDataStores.copyDataFromAddressesToKeysOnce(host.settings.current().tv.selectedTVs)
  expect(await ask('tvTracking.getStatuses', [hills])).toMatchObject([{ tvs: [{ tvKey }] }])
  expect(await ask('image.upload', path, first, hills)).toMatchObject({ skippedDuplicate: true })
})

/** Starts simulated TVs and a host, and finds each TV by its address. `saveTvs` then saves and connects them. */
async function openHome(tvs: TvOptions[], options: TestWindowOptions = {}) {
  const usual: TvOptions = { kind: 'frame-2022', person: 'allows', pieces: 0 }
  const home = await startHome({ tvs: tvs.map((tv) => ({ ...usual, ...tv })) })
  const window = createTestHostWithTvs(home.lan, options)
  onTestFinished(() => {
    window.close()
    home.stop()
  })
  const find = (ip: string) => window.ask('tvDiscovery.discoverByIP', ip) as Promise<DiscoveredTv>
  const found = await Promise.all(home.tvs.map(({ ip }) => find(ip)))
  return { ...window, tvs: home.tvs, found, find }
}

test.each([
  ['another TV has got the old one', 'on'],
  ['the device that has got the old one refuses connections', 'standby'],
] as const)('a picture finds only its own TV at a new address if %s', async (_, power) => {
  const { ask, host, tvs, found, saveTvs } = await openHome([{}, {}], {
    poolLimits: { lookElsewhere: 200 },
    limits: { probe: 100 },
  })
  const [tv, stranger] = tvs
  await saveTvs(found[0]!)
  tv!.changeIp('192.168.77.55')
  stranger!.changeIp(found[0]!.ip)
  stranger!.setPower(power)
  for (const one of tvs) one.servers.cutAllConnections()
  await eventually(() => expect(host.tvConnections.isConnected(found[0]!)).toBe(false))
  await ask('image.upload', await pictureFile('#345'), found[0])
  expect(tvs.map(({ gallery }) => gallery.pieces.length)).toEqual([1, 0])
})

test('a device that claims the id of a saved TV doesn’t get its pictures', async () => {
  const { host, find, found, saveTvs } = await openHome([{}, { device: { id: FIRST_TV_ID } }])
  await saveTvs(found[0]!)
  await find(found[1]!.ip)
  expect(host.settings.current().tv.selectedTVs).toMatchObject([{ deviceKey: FIRST_TV_ID, ip: found[0]!.ip }])
})

test('each picture reaches its TV while all TVs get new addresses, one is removed and one is added', async () => {
  const { ask, tvs, found, saveTvs, host } = await openHome(Array(5).fill({ confirmAfterMs: 100 }), {
    poolLimits: { reconnect: 100, lookElsewhere: 10 },
    limits: { probe: 200 },
  })
  await saveTvs(...found.slice(0, 4))
  const send = async (i: number) => {
    const path = await pictureFile(`#00000${i}`)
    return ask('image.upload', path, found[i], { id: i, source: 'met' }) as Promise<UploadResult>
  }
  const sending = [0, 1, 2, 3].map((i) => send(i).catch((error: unknown) => String(error)))
  await eventually(() => expect(tvs[0]!.receivedRequests('send_image')).toHaveLength(1))
  const ips = tvs.slice(0, 4).map(({ ip }) => ip)
  for (const i of ips.keys()) tvs[i]!.changeIp(ips[(i + 1) % 4]!)
  for (const tv of tvs) tv.servers.cutAllConnections()
  const kept = host.settings.current().tv.selectedTVs.slice(0, 3)
  await ask('settings.updateTvPreferences', { selectedTVs: [...kept, found[4]] })
  await send(4)
  expect(await Promise.all(sending)).toEqual([
    ...Array(3).fill(expect.objectContaining({ success: true })),
    expect.stringContaining('Not connected to TV'),
  ])
  expect(tvs.map(({ gallery }) => gallery.pieces.length)).toEqual([1, 1, 1, expect.any(Number), 1])
})

test('a TV that has got a new address in a power cut is connected again automatically', async () => {
  const { host, tvs, found, saveTvs } = await openHome([{}], {
    poolLimits: { reconnect: 20 },
    limits: { probe: 100 },
  })
  await saveTvs(found[0]!)
  tvs[0]!.changeIp('192.168.77.55')
  tvs[0]!.servers.cutAllConnections()
  await eventually(() => expect(host.pool.getConnectionIfReady(FIRST_TV_ID)?.tv.ip).toBe('192.168.77.55'))
})
