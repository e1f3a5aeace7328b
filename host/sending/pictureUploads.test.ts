import { readdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import { artworkFromRecord } from '../../shared/artwork/artworkRecords'
import { codedError } from '../../shared/errorCodes'
import type { Artwork } from '../../shared/artwork'
import type { ArtworkPresence, UploadResult } from '../../shared/bridge/sending'
import { startAccountServer } from '../../simulators/account/accountServer'
import { startSession } from '../../simulators/account/sessions'
import { startHome } from '../../simulators/home'
import type { SimulatedTv, TvOptions } from '../../simulators/tv/simulatedTv'
import { createTestHostWithTvs, type TestWindowOptions } from '../bridge/testHostWindow'
import { computeFileHash } from '../storage/fileHash'
import { testFolder } from '../storage/testFolder'
import { eventually } from '../../script/eventually'

const hall = { ip: '192.168.77.21', customName: 'Hall' }
const attic = { ip: '192.168.77.22', name: 'Attic' }
/** The record that a search for TVs returns for `hall`. Unlike the saved record, it has a device id. */
const foundHall = { ...hall, deviceInfo: { id: 'uuid:5f0c1a8e-3d52-4c6b-9e7a-a4307a0b1c15' } }
const hills = artworkFromRecord({ id: 7, source: 'met', title: 'Hills' })
const sea = artworkFromRecord({ id: 8, source: 'met', title: 'Sea' })

/** Opens a window, and connects two TVs. */
async function openWindow(tv: TvOptions = {}, options: TestWindowOptions = {}) {
  const usual: TvOptions = { kind: 'frame-2022', person: 'allows', pieces: 2 }
  const home = await startHome({ tvs: [{ ...usual, ...tv }, usual] })
  onTestFinished(() => home.stop())

  const open = (more: TestWindowOptions = {}) => {
    const window = createTestHostWithTvs(home.lan, { ...options, ...more })
    onTestFinished(() => window.close())
    return {
      ...window,
      upload: (path: string, artwork: Artwork | null = null, to: object = foundHall) =>
        window.ask('image.upload', path, to, artwork) as Promise<UploadResult>,
      async heldBy(artwork: Artwork) {
        const [{ tvs }] = (await window.ask('tvTracking.getStatuses', [artwork])) as [ArtworkPresence]
        return tvs.map(({ name }) => name)
      },
    }
  }
  const window = open()
  await window.saveTvs(hall, attic)
  return { ...window, tv: home.tvs[0]!, otherTv: home.tvs[1]!, reopen: open }
}

/** Makes a small picture that differs from all others. */
async function pictureFile({ upright = false } = {}): Promise<{ path: string; data: Buffer }> {
  const [width, height] = upright ? [216, 384] : [384, 216]
  const create = { width, height, channels: 3, background: '#345' } as const
  const picture = await sharp({ create }).jpeg().toBuffer()
  const data = Buffer.concat([picture, Buffer.from(`${Math.random()}`)])
  const path = join(testFolder(), 'picture.jpg')
  writeFileSync(path, data)
  return { path, data }
}

const uploads = (tv: SimulatedTv) => tv.receivedRequests('send_image').length

test('a picture is sent to a TV only once, also after a restart', async () => {
  const { tv, desktop, upload, heldBy, heard, close, reopen } = await openWindow()
  const { path, data } = await pictureFile()
  const sent = await upload(path, hills)
  expect(sent).toMatchObject({ success: true, skippedDuplicate: false, width: 384, height: 216 })
  expect(await tv.pictures.originalFile(tv.gallery.find(sent.content_id)!)).toEqual(data)
  expect(await heldBy(hills)).toEqual(['Hall'])
  await eventually(() => expect(heard('tvTracking.onChange')).toHaveLength(1))
  expect(await upload(path, hills)).toEqual({
    success: true,
    skippedDuplicate: true,
    content_id: sent.content_id,
    category_id: 'MY-C0002',
    version: sent.image_date,
    image_hash: sent.image_hash,
  })

  close()
  const restarted = reopen({ root: dirname(desktop.paths.userData) })
  expect(await restarted.ask('tvTracking.getPrimaryTvArtworks')).toMatchObject([{ title: 'Hills' }])
  expect(await restarted.upload(path, hills)).toMatchObject({ skippedDuplicate: true })
  expect(await restarted.ask('tvArt.getArtList', hall)).toContainEqual(
    expect.objectContaining({ content_id: sent.content_id, display_title: 'Hills', display_source: 'met' }),
  )
  expect(uploads(tv)).toBe(1)
})

test('a piece that was deleted while Orvella was closed is no longer marked, but a TV that lists nothing keeps its marks', async () => {
  const { tv, otherTv, desktop, upload, heldBy, close, reopen } = await openWindow()
  const { path } = await pictureFile()
  await upload(path, hills)
  const { content_id: id } = await upload(path, hills, attic)
  expect(await heldBy(hills)).toEqual(['Attic', 'Hall'])

  close()
  otherTv.deletePiece(id!)
  otherTv.behaviour.answers.get_content_list = { delayMs: 200 }
  tv.behaviour.answers.get_content_list = { fields: { content_list: '[]' } }
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5 * 60_000 })
  onTestFinished(() => void vi.useRealTimers())
  const restarted = reopen({ root: dirname(desktop.paths.userData) })
  await eventually(async () => expect(await restarted.heldBy(hills)).toEqual(['Hall']))
})

test('a picture isn’t sent twice to a TV that lists nothing for a moment after it has woken up', async () => {
  const { tv, upload } = await openWindow({}, { limits: { artListFresh: 0, emptyArtList: 1000 } })
  const { path } = await pictureFile()
  await upload(path, hills)
  tv.behaviour.answers.get_content_list = { fields: { content_list: '[]' } }
  setTimeout(() => delete tv.behaviour.answers.get_content_list, 500)
  expect(await upload(path, hills)).toMatchObject({ skippedDuplicate: true })
  expect(uploads(tv)).toBe(1)
})

test('the window learns which TVs have an artwork without waiting for a slow TV’s list', async () => {
  const { tv, ask, upload, heldBy } = await openWindow({}, { limits: { artListFresh: 0 } })
  await ask('tvConnection.connect', hall)
  await upload((await pictureFile()).path, hills)
  tv.behaviour.answers.get_content_list = { silent: true }
  const askedAt = Date.now()
  expect(await heldBy(hills)).toEqual(['Hall'])
  expect(await ask('tvTracking.getSourcePresence', [hills])).toMatchObject([{ tvs: [{ name: 'Hall' }] }])
  expect(Date.now() - askedAt).toBeLessThan(5000)
})

test('the mark of a picture has the current name of a TV that was renamed after the send', async () => {
  const { upload, heldBy, saveTvs } = await openWindow()
  await upload((await pictureFile()).path, hills)
  await saveTvs({ ...hall, customName: 'Den' }, attic)
  expect(await heldBy(hills)).toEqual(['Den'])
})

test('"Send again" sends a second copy, and both copies keep their title', async () => {
  const { tv, upload, ask } = await openWindow()
  const { path } = await pictureFile()
  await upload(path, hills)
  await ask('image.upload', path, hall, hills, { isAgain: true })
  expect(uploads(tv)).toBe(2)
  const pieces = (await ask('tvArt.getArtList', hall)) as { display_title: string }[]
  expect(pieces.filter(({ display_title: title }) => title === 'Hills')).toHaveLength(2)
})

test('"Send again" sends a second copy of the last picture from before a restart', async () => {
  const { tv, desktop, upload, close, reopen } = await openWindow()
  const { path } = await pictureFile()
  await upload(path, hills)
  close()
  const restarted = reopen({ root: dirname(desktop.paths.userData) })
  await restarted.ask('image.upload', path, hall, hills, { isAgain: true })
  expect(uploads(tv)).toBe(2)
})

test('a piece that was deleted on the TV is sent again, also if another piece has its id now', async () => {
  const { tv, upload, heldBy } = await openWindow({}, { limits: { artListFresh: 0 } })
  const [first, second] = [await pictureFile(), await pictureFile()]
  const { content_id: id } = await upload(first.path, hills)
  tv.deletePiece(id!)
  expect(await upload(first.path, hills)).toMatchObject({ skippedDuplicate: false, content_id: id })
  tv.deletePiece(id!)
  expect(await upload(second.path, sea)).toMatchObject({ content_id: id })
  expect(await heldBy(hills)).toEqual([])
  expect(await upload(first.path, hills)).toMatchObject({ skippedDuplicate: false })
  expect(await upload(second.path, sea)).toMatchObject({ skippedDuplicate: true })

  // Gives the piece a much later date, as if the TV had reused its id for a photo from a phone.
  tv.gallery.find(id)!.imageDate = '2100:01:01 00:00:00'
  expect(await upload(second.path, sea)).toMatchObject({ skippedDuplicate: false })
})

test.each([
  ['with nothing', { silent: true }],
  ['with invalid data', { fields: { content_list: '{"no":"list"' } }],
])('if a TV answers %s instead of its art list, no records are lost', async (_, plan) => {
  const limits = { artListFresh: 0, artList: 100 }
  const { tv, host, upload, heldBy } = await openWindow({}, { limits })
  const { path } = await pictureFile()
  await upload(path, hills)
  const known = await host.uploadLedger.getEntries(foundHall)
  tv.behaviour.answers = { ...tv.behaviour.answers, get_content_list: plan }
  await expect(upload(path, hills)).rejects.toThrow(/^Couldn't read the TV's art library/)
  expect(await heldBy(hills)).toEqual(['Hall'])
  expect(await host.uploadLedger.getEntries(foundHall)).toEqual(known)
  expect(uploads(tv)).toBe(1)
  expect(host.multiTvDiagnostics.recentSends).toMatchObject([
    { via: 'Send to', tvName: 'Hall', ok: false, error: expect.stringContaining('art library') },
    { ok: true, duplicate: false, error: null },
  ])
})

test('two pictures that are sent at the same time both arrive, and a repeated one isn’t uploaded twice', async () => {
  const { tv, upload } = await openWindow({ confirmsWithId: false, confirmAfterMs: 30, pieces: 0 })
  const [first, second] = [await pictureFile(), await pictureFile()]
  const sent = await Promise.all([first, second, first].map(({ path }) => upload(path)))
  // The first picture is uploaded twice at the same time. One of these two uploads is skipped, but it isn't certain
  // which one.
  expect(sent.filter((result) => result.skippedDuplicate)).toHaveLength(1)
  expect([sent[1]!.skippedDuplicate, sent[2]!.content_id]).toEqual([false, sent[0]!.content_id])
  expect(await tv.pictures.originalFile(tv.gallery.find(sent[1]!.content_id)!)).toEqual(second.data)
  const hanging = tv.gallery.pieces.map(({ contentId }) => contentId)
  expect(hanging.sort()).toEqual([sent[0]!.content_id, sent[1]!.content_id].sort())
})

test('the thumbnail of a portrait picture shows all of it', async () => {
  const { tv, ask, upload } = await openWindow({ hangs: 'portrait' })
  const { path } = await pictureFile({ upright: true })
  const { content_id: id, image_date: version } = await upload(path)
  const thumbnail = (await ask('tvArt.getThumbnail', hall, id, { version, fresh: true })) as string
  const { width, height } = await sharp(Buffer.from(thumbnail.split(',')[1]!, 'base64')).metadata()
  expect({ width, height }).toEqual({ width: 360, height: 640 })
  expect(tv.receivedRequests('get_thumbnail_list')).toEqual([])

  await ask('tvArt.deleteArt', hall, id)
  expect(await ask('tvArt.getCachedThumbnail', hall, id, version)).toBeNull()
})

test('if a TV loses power during an upload, nothing is recorded, and the picture can be sent again', async () => {
  const limits = { heartbeatInterval: 20, heartbeatSilent: 200 }
  const options = { limits, poolLimits: { silence: 200 } }
  const { tv, host, upload, heldBy } = await openWindow({ uploadFault: 'loses power' }, options)
  const { path } = await pictureFile()
  await expect(upload(path, hills)).rejects.toMatchObject({ code: 'TV_UNREACHABLE' })
  expect(await host.uploadLedger.getEntries(foundHall)).toEqual({})
  expect(await heldBy(hills)).toEqual([])

  tv.behaviour.uploadFault = null
  tv.setPower('on')
  expect(await upload(path, hills)).toMatchObject({ skippedDuplicate: false })
})

test('an upload continues if the TV is too busy with it to answer when the user sends the next picture', async () => {
  const { tv, host, ask, upload, heard } = await openWindow({ confirmAfterMs: 1000 })
  Object.assign(host.tvServices.limits!, { answer: 50, probe: 50 })
  const sending = upload((await pictureFile()).path, hills)
  await eventually(() => expect(uploads(tv)).toBe(1))
  const { length: before } = heard('walls.onTvState')
  tv.planAnswer('get_current_rotation', { silent: true })
  tv.planAnswer('device information', { silent: true })
  await ask('tvConnection.reach', hall)
  expect(await sending).toMatchObject({ success: true })
  expect([uploads(tv), heard('walls.onTvState').slice(before)]).toEqual([1, []])
})

test('a sleeping TV is woken for a picture, and sends to other TVs don’t wait for it', async () => {
  const anHour = 3_600_000
  const { tv, otherTv, host, upload } = await openWindow(
    { asleep: 'refuses', wakesAfterMs: anHour },
    { poolLimits: { reconnect: anHour, reach: anHour } },
  )
  await eventually(() => expect(host.tvServices.waker.getMac(foundHall)).toBe(tv.mac))
  tv.setPower('standby')
  tv.servers.cutAllConnections()
  await eventually(() => expect(host.tvConnections.isConnected(hall)).toBe(false))

  const sent = upload((await pictureFile()).path, hills)
  await eventually(() => expect(tv.eventLog.events.some(({ what }) => what === 'wake')).toBe(true))
  await upload((await pictureFile()).path, sea, attic)
  expect([uploads(tv), uploads(otherTv)]).toEqual([0, 1])
  tv.setPower('on')
  expect(await sent).toMatchObject({ success: true, skippedDuplicate: false })
  expect([uploads(tv), uploads(otherTv)]).toEqual([1, 1])
})

test.each([
  { picture: 'a new picture', isThere: false, isClosing: false },
  { picture: 'a picture that it has', isThere: true, isClosing: false },
  { picture: 'a new picture, also if it was closing the connection', isThere: false, isClosing: true },
])(
  'a TV that still looks connected after falling asleep is woken for $picture',
  async ({ isThere, isClosing }) => {
    const { tv, host, upload } = await openWindow(
      { wakesAfterMs: 50 },
      { limits: { artListFresh: 0, heartbeatInterval: 20 } },
    )
    const [first, second] = [await pictureFile(), await pictureFile()]
    await upload(first.path, hills)
    const limits = host.tvServices.limits!
    const usual = { ...limits }
    Object.assign(limits, { answer: 100, artList: 500, heartbeatSilent: 200 })
    // Orvella misses that the TV goes to standby.
    vi.spyOn(tv.art, 'broadcast').mockImplementationOnce(() => {})
    if (isClosing) tv.closeChannels(1000)
    tv.setPower('standby')
    const sending = upload(isThere ? first.path : second.path, isThere ? hills : sea)
    await eventually(() => expect(tv.power).toBe('on'))
    Object.assign(limits, usual)
    expect(await sending).toMatchObject({ skippedDuplicate: isThere })
  },
)

test('a TV that was switched off isn’t woken before a picture is sent to it', async () => {
  const limits = { heartbeatInterval: 20, heartbeatSilent: 200 }
  const poolLimits = { reconnect: 20, longestReconnect: 20 }
  const { tv, host, upload } = await openWindow({ wakesAfterMs: 10 }, { limits, poolLimits })
  const [first, second] = [await pictureFile(), await pictureFile()]
  await upload(first.path, hills)
  tv.setPower('standby')
  await eventually(() => expect(host.tvConnections.isConnected(hall)).toBe(false))
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(tv.power).toBe('standby')
  expect(await upload(second.path, sea)).toMatchObject({ skippedDuplicate: false })
})

test('if a TV is off, one dialog appears, and the picture isn’t sent to another TV', async () => {
  const { tv, otherTv, host, desktop, ask, upload } = await openWindow({}, { poolLimits: { silence: 200 } })
  await ask('tvConnection.connect', attic)
  tv.setPower('off')
  tv.servers.cutAllConnections()
  await eventually(() => expect(host.tvConnections.isConnected(hall)).toBe(false))
  await expect(upload((await pictureFile()).path, hills)).rejects.toMatchObject({ code: 'TV_UNREACHABLE' })
  expect(desktop.callsTo('showMessageBox')).toMatchObject([[{ message: "Couldn't reach Hall." }, {}]])
  expect([tv, otherTv].map(({ gallery }) => gallery.pieces.length)).toEqual([2, 2])
})

test.each([
  { code: 'NOT_CONNECTED', tried: [2, 2, 3] },
  { code: 'CONNECTION_LOST', tried: [2, 2, 3] },
  { code: 'ART_LIST_UNAVAILABLE', tried: [2, 2, 3] },
  { code: 'UPLOAD_REFUSED', tried: [1, 2, 3] },
  { code: 'UPLOAD_TIMEOUT', tried: [1, 2, 3] },
  { code: 'TRANSFER_FAILED', tried: [1, 2, 3] },
  { code: 'IMAGE_TOO_LARGE', tried: [1, 1, 1] },
] as const)('callers who allow 1, 2 or 3 attempts get $tried after $code', async ({ code, tried }) => {
  const { host, ask } = await openWindow()
  const { path } = await pictureFile()
  const transfer = vi.spyOn(host.tvServices.transfers, 'uploadToTV').mockRejectedValue(codedError(code, 'No'))
  const counts: number[] = []
  for (const attempts of [1, 2, 3]) {
    transfer.mockClear()
    await expect(ask('image.upload', path, hall, null, { attempts })).rejects.toMatchObject({ code })
    counts.push(transfer.mock.calls.length)
  }
  expect(counts).toEqual(tried)
})

test('a TV that can’t be reached is tried only once, also between two attempts', async () => {
  const { host } = await openWindow()
  const { path } = await pictureFile()
  const transfer = vi.spyOn(host.tvServices.transfers, 'uploadToTV')
  const reach = vi.spyOn(host.tvConnections, 'reach')
  for (const reached of [0, 1]) {
    if (reached) reach.mockResolvedValueOnce()
    reach.mockRejectedValueOnce(codedError('NOT_CONNECTED', 'Off'))
    transfer.mockRejectedValueOnce(codedError('CONNECTION_LOST', 'Lost'))
    await expect(host.uploads.sendUnlessOnTv(path, hall, { attempts: 3 })).rejects.toThrow('Off')
    expect(transfer).toHaveBeenCalledTimes(reached)
  }
  expect(reach).toHaveBeenCalledTimes(3)
})

test('an upload whose connection breaks is tried again, unless the user has stopped it', async () => {
  const { tv, host } = await openWindow()
  const { path } = await pictureFile()
  const transfer = vi.spyOn(host.tvServices.transfers, 'uploadToTV')
  const send = (...stops: boolean[]) =>
    host.uploads.sendUnlessOnTv(path, hall, { attempts: 3, shouldAbort: () => stops.shift() ?? false })
  transfer.mockRejectedValueOnce(codedError('CONNECTION_LOST', 'Lost'))
  await expect(send(false, true)).rejects.toThrow('Lost')
  await expect(send(true)).rejects.toMatchObject({ message: 'Sync cancelled', code: 'SYNC_CANCELLED' })
  expect(transfer).toHaveBeenCalledTimes(1)

  tv.planAnswer('send_image', { silent: true })
  const sending = send()
  await eventually(() => expect(tv.receivedRequests('send_image')).toHaveLength(1))
  tv.closeChannels(1006)
  expect(await sending).toMatchObject({ skippedDuplicate: false })
  expect(uploads(tv)).toBe(2)
})

test('a picture that a TV has taken without confirming it isn’t sent twice, although the TV’s list can’t be read at first', async () => {
  const { tv, upload } = await openWindow({}, { limits: { artList: 100 } })
  await upload((await pictureFile()).path)
  const { path } = await pictureFile()
  tv.behaviour.uploadFault = 'drops the channel with the picture kept'
  tv.behaviour.answers.get_content_list = { silent: true }
  await expect(upload(path)).rejects.toThrow()
  tv.behaviour.uploadFault = null
  delete tv.behaviour.answers.get_content_list
  await upload(path)
  expect(tv.gallery.pieces.filter(({ work }) => !work)).toHaveLength(2)
})

test('a TV that somebody switches off while it gets pictures stays off until the user clicks again', async () => {
  const limits = { heartbeatInterval: 50, heartbeatSilent: 1000 }
  const { tv, host, ask } = await openWindow(
    { wakesAfterMs: 50 },
    { limits, poolLimits: { reach: 1000, startUp: 0 } },
  )
  await eventually(() =>
    expect(host.tvServices.waker.getMac(host.tvConnections.savedRecordOrGiven(hall))).toBeTruthy(),
  )
  const wantedAt = Date.now() - 2000
  const send = async (since?: number) =>
    ask('image.upload', (await pictureFile()).path, hall, null, { attempts: 2, wantedAt: since })
  await send(wantedAt)
  tv.planAnswer('send_image', { silent: true })
  const sending = send(wantedAt)
  await eventually(() => expect(uploads(tv)).toBe(2))
  tv.setPower('standby')
  await expect(sending).rejects.toThrow()
  await expect(send(wantedAt)).rejects.toThrow()
  expect(tv.power).toBe('standby')
  expect(await send()).toMatchObject({ success: true })
})

test('a TV whose art application hangs counts as unreachable, so that a batch doesn’t wait for it at each picture', async () => {
  const { tv, host, upload } = await openWindow({}, { limits: { artList: 100 } })
  const { path } = await pictureFile()
  const transfer = vi.spyOn(host.tvServices.transfers, 'uploadToTV')
  const timeout = codedError('UPLOAD_TIMEOUT', 'No answer')
  transfer.mockRejectedValueOnce(timeout)
  await expect(upload(path)).rejects.toBe(timeout)

  tv.behaviour.answers.get_content_list = { silent: true }
  transfer.mockRejectedValueOnce(timeout)
  await expect(upload(path)).rejects.toMatchObject({ code: 'TV_UNREACHABLE' })
  delete tv.behaviour.answers.get_content_list
  expect(await upload(path)).toMatchObject({ success: true })
})

test('between two attempts, the TV gets the pictures of other callers', async () => {
  const { host } = await openWindow()
  const [first, second] = [await pictureFile(), await pictureFile()]
  const transfer = vi.spyOn(host.tvServices.transfers, 'uploadToTV')
  let fail = (_: Error) => {}
  transfer.mockImplementationOnce(() => new Promise((_, reject) => (fail = reject)))
  const slow = host.uploads.sendUnlessOnTv(first.path, hall, { attempts: 3 })
  await eventually(() => expect(transfer).toHaveBeenCalledTimes(1))
  const sameHall = { ...hall }
  const keyOf = vi.spyOn(host.tvConnections, 'keyOf')
  const other = host.uploads.sendUnlessOnTv(second.path, sameHall)
  // The TV's key is looked up when the picture joins the TV's queue.
  await eventually(() => expect(keyOf.mock.calls.some(([tv]) => tv === sameHall)).toBe(true))
  fail(codedError('UPLOAD_TIMEOUT', 'No answer'))
  await Promise.all([slow, other])
  expect(transfer.mock.calls.map(([path]) => path)).toEqual([first.path, second.path, first.path])
})

test('in the App Store build, a temp copy is sent and then deleted', async () => {
  const { tv, host, desktop, upload } = await openWindow()
  const { path } = await pictureFile()
  vi.spyOn(host.files, 'isMasBuild').mockReturnValue(true)
  vi.spyOn(host.files, 'withScopedAccess').mockImplementation(async (_paths, work) => work())
  tv.behaviour.uploadFault = 'port is closed'
  await expect(upload(path)).rejects.toThrow('failed')
  tv.behaviour.uploadFault = null
  const transfer = vi.spyOn(host.tvServices.transfers, 'uploadToTV')
  await upload(path)
  expect(transfer.mock.calls[0]![0]).toContain(desktop.paths.temp)
  expect(readdirSync(desktop.paths.temp)).toEqual([])
})

async function openSignedIn() {
  const server = await startAccountServer({
    people: [{ email: 'anna@example.com', password: 'a-quiet-evening' }],
  })
  onTestFinished(() => server.close())
  const window = await openWindow({}, { accountServer: server.origin })
  const anna = server.person('anna@example.com')
  const { access_token } = startSession(server.state, anna, 60)
  window.host.account.setSession({ id: anna.id, email: anna.email }, access_token)
  return { ...window, server, anna }
}

test('art on a removed TV isn’t marked as on a TV, until the TV is saved again', async () => {
  const { host, ask, upload, heldBy, heard, saveTvs } = await openWindow()
  const inAnyVersion = async () => {
    const [{ tvs }] = (await ask('tvTracking.getSourcePresence', [hills])) as [ArtworkPresence]
    return tvs.map(({ name }) => name)
  }
  const { path } = await pictureFile()
  await upload(path, hills)
  await upload(path, hills, attic)
  await eventually(() => expect(heard('tvTracking.onChange')).not.toEqual([]))
  const changes = heard('tvTracking.onChange').length

  const [savedHall, savedAttic] = host.settings.current().tv.selectedTVs
  await ask('settings.updateTvPreferences', { selectedTVs: [savedAttic] })
  expect([await heldBy(hills), await inAnyVersion()]).toEqual([['Attic'], ['Attic']])
  await eventually(() => expect(heard('tvTracking.onChange').length).toBeGreaterThan(changes))
  await saveTvs(savedAttic!, savedHall!)
  expect(await heldBy(hills)).toEqual(['Attic', 'Hall'])
})

test('after a TV was turned, a picture is sent again in the new orientation', async () => {
  const { tv, host, upload, anna } = await openSignedIn()
  host.sentArt.setListener(host.sentArtCloudSync)
  const [wide, upright] = [await pictureFile(), await pictureFile({ upright: true })]
  const before = await upload(wide.path, hills)
  await eventually(() =>
    expect(anna.tvArt[tv.id]).toMatchObject([{ contentId: before.content_id, variantKey: '' }]),
  )
  expect(await upload((await pictureFile()).path, hills)).toMatchObject({ content_id: before.content_id })

  await host.uploadLedger.saveEntry(hall, await computeFileHash(upright.path), {
    contentId: before.content_id,
  })
  const after = await upload(upright.path, hills)
  expect(after).toMatchObject({ skippedDuplicate: false, height: 384 })
  expect(await upload(upright.path, hills)).toMatchObject({ content_id: after.content_id })
  expect(uploads(tv)).toBe(2)
})

test('a picture that a phone has sent isn’t sent again, and sends work while the account fails', async () => {
  const { tv, upload, heldBy, server, anna } = await openSignedIn()
  const [onPhone, here] = [await pictureFile(), await pictureFile()]
  const { contentId } = await tv.receivePictureFromPhone(onPhone.data)
  const sentAt = new Date().toISOString()
  const piece = { contentId, categoryId: null, sentAt, source: 'met', imageId: '7', title: null }
  anna.tvArt[tv.id] = [{ ...piece, urls: [], variantKey: '' }]
  expect(await upload(here.path, hills)).toMatchObject({ skippedDuplicate: true, content_id: contentId })
  expect(await heldBy(hills)).toEqual(['Hall'])

  server.fault('/api/user-tv-art/check', { status: 500 })
  expect(await upload(here.path, hills)).toMatchObject({ skippedDuplicate: true })
  expect(await upload((await pictureFile()).path, sea)).toMatchObject({ skippedDuplicate: false })
  expect(uploads(tv)).toBe(1)
})

test('only the records of pieces that the TV has really deleted are removed', async () => {
  const limits = { artList: 100 }
  const { tv, host, ask, upload, heldBy, heard } = await openWindow({}, { limits })
  const ids = []
  for (const artwork of [hills, sea])
    ids.push((await upload((await pictureFile()).path, artwork)).content_id!)
  await eventually(() => expect(heard('tvTracking.onChange').length).toBeGreaterThan(0))
  const changes = heard('tvTracking.onChange').length
  tv.gallery.find(ids[1])!.ignoresDeletion = true
  expect(await ask('tvArt.deleteArtList', hall, ids)).toEqual({ deleted: [ids[0]], failed: [ids[1]] })
  expect([await heldBy(hills), await heldBy(sea)]).toEqual([[], ['Hall']])
  expect(
    Object.values(await host.uploadLedger.getEntries(foundHall)).map(({ contentId }) => contentId),
  ).toEqual([ids[1]])
  await eventually(() => expect(heard('tvTracking.onChange')).toHaveLength(changes + 1))
})
