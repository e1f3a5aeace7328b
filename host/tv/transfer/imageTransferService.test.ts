import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import sharp from 'sharp'
import { expect, onTestFinished, test } from 'vitest'
import type { TransferResult } from '../../../shared/bridge/sending'
import { startHome } from '../../../simulators/home'
import type { SimulatedTv, TvOptions } from '../../../simulators/tv/simulatedTv'
import { testFolder } from '../../storage/testFolder'
import { eventually } from '../../../script/eventually'
import type { TvConnectionOptions } from '../connection/tvConnection'
import { createTestTvServices } from '../testTvServices'
import type { TvTimeLimits } from '../timeLimits'
import { formatTvDate } from '../tvDates'
import { sideSocketHeader, uploadFileTypeForFormat } from './uploadMessages'

const first = { ip: '192.168.77.21', name: 'Living Room' }
const second = { ip: '192.168.77.22', name: 'Bedroom' }

/** For the connection to a saved TV: the TV's device id becomes its key. */
const saved: TvConnectionOptions = { deviceIdReceived: async (_tv, deviceId) => deviceId }

async function pair(options: TvOptions, limits?: Partial<TvTimeLimits>) {
  const allows = { person: 'allows', pieces: 1 } as const
  const home = await startHome({
    tvs: [
      { ...allows, ...options },
      { ...allows, kind: 'frame-2022' },
    ],
  })
  onTestFinished(() => home.stop())
  const link = createTestTvServices(home.lan, limits)
  const main = link.connection(saved)
  const connection = await main.pair(first)
  const { transfers } = link.services
  return {
    home,
    link,
    main,
    connection,
    tv: home.tvs[0]!,
    otherTv: home.tvs[1]!,
    send: (file: string, over = connection) => transfers.uploadToTV(file, first, over),
  }
}

/** Makes a picture file that is slightly larger than `bytes`. */
async function pictureFile(bytes = 20_000): Promise<{ path: string; data: Buffer }> {
  const jpeg = await sharp({ create: { width: 384, height: 216, channels: 3, background: '#345' } })
    .jpeg()
    .toBuffer()
  const data = Buffer.concat([jpeg, randomBytes(bytes)])
  const path = join(testFolder(), 'picture.jpg')
  writeFileSync(path, data)
  return { path, data }
}

const problems = (tv: SimulatedTv) => tv.eventLog.events.filter(({ what }) => what === 'problem')

test.each(['frame-2019', 'frame-2021', 'frame-2022', 'frame-2024'] as const)(
  'a picture of 5 MB reaches a %s unchanged',
  async (kind) => {
    const { tv, send } = await pair({ kind })
    const { path, data } = await pictureFile(5_000_000)
    const result = await send(path)
    expect(result).toMatchObject({ success: true, category_id: 'MY-C0002', width: 384, height: 216 })
    expect(result.image_date === null).toBe(kind === 'frame-2019')
    const piece = tv.gallery.find(result.content_id)!
    expect(data.equals(await tv.pictures.originalFile(piece))).toBe(true)
    expect(problems(tv)).toEqual([])
  },
)

test.each([
  { uploadFault: 'port is no number', error: /^Invalid upload address from TV: 192\.168\.77\.21:abc$/ },
  { uploadFault: 'port is closed', error: /^Transfer to 192\.168\.77\.21:1 failed: connect ECONNREFUSED / },
  { uploadFault: 'stops half-way', error: /^(Transfer|Connection) to 192\.168\.77\.21:\d+ (failed|closed)/ },
  { uploadFault: 'never reads', error: /^Transfer to \S+ timed out \(TV-reported address\)$/ },
  { uploadFault: 'never ready', error: /^Upload timeout - image was not confirmed by TV$/ },
  { uploadFault: 'ready for another id', error: /^Upload timeout - / },
  { uploadFault: 'unreadable address', error: /^Upload timeout - / },
  { uploadFault: 'never confirms', error: /^Upload timeout - / },
] as const)(
  'an upload to a TV with the fault "$uploadFault" fails with a clear error, and the next one succeeds',
  async ({ uploadFault, error }) => {
    const options = { kind: 'frame-2022', uploadFault, dates: 'none' } as const
    const { link, tv, send } = await pair(options, { sideTransfer: 300 })
    const { limits } = link.services
    if (error.source.startsWith('^Upload timeout')) limits.uploadConfirmation = 200
    const { path } = await pictureFile(uploadFault === 'never reads' ? 8_000_000 : 500_000)
    const code = error.source.startsWith('^Upload timeout') ? 'UPLOAD_TIMEOUT' : 'TRANSFER_FAILED'
    await expect(send(path)).rejects.toMatchObject({ message: expect.stringMatching(error) as string, code })
    limits.uploadConfirmation = limits.sideTransfer = 10_000
    tv.behaviour.uploadFault = null
    expect(await send(path)).toMatchObject({ success: true })
  },
)

test('when a connection closes, its upload fails at once, and those on other connections go on', async () => {
  const { link, tv, otherTv, send } = await pair({ kind: 'frame-2022', uploadFault: 'never confirms' })
  const other = await link.connection().pair(second)
  otherTv.behaviour.confirmAfterMs = 100
  const { path } = await pictureFile()
  const uploads = Promise.allSettled([send(path), send(path, other)])
  await eventually(() => expect(tv.receivedRequests('send_image')).toHaveLength(1))
  tv.closeChannels(1000)
  const [lost, kept] = await uploads
  expect(lost).toMatchObject({
    reason: { message: 'Not connected to TV - the connection closed during upload' },
  })
  expect(kept).toMatchObject({ value: { success: true } })
})

test('a confirmation without an id confirms the only upload on its connection', async () => {
  const { link, send } = await pair({ kind: 'frame-2022', confirmsWithId: false })
  const other = await link.connection().pair(second)
  const { path } = await pictureFile()
  expect(await Promise.all([send(path), send(path, other)])).toHaveLength(2)
})

test('a late confirmation of a picture confirms only a new upload of the same picture', async () => {
  const { tv, send } = await pair(
    { kind: 'frame-2022', uploadFault: 'never confirms', dates: 'none' },
    { uploadConfirmation: 300 },
  )
  const [lost, next] = [await pictureFile(), await pictureFile()]
  await expect(send(lost.path)).rejects.toThrow('Upload timeout')
  const [request] = tv.receivedRequests('send_image')
  const received = () => tv.eventLog.events.filter(({ what }) => what === 'picture')
  const confirm = () =>
    tv.art.broadcast('image_added', {
      request_id: request!.id,
      content_id: 'MY_F0002',
      category_id: 'MY-C0002',
    })

  const sent = send(next.path)
  await eventually(() => expect(received()).toHaveLength(2))
  confirm()
  await expect(sent).rejects.toThrow('Upload timeout')

  const again = send(lost.path)
  await eventually(() => expect(received()).toHaveLength(3))
  confirm()
  expect(await again).toMatchObject({ content_id: 'MY_F0002' })
})

/**
 * Sends a picture. Meanwhile, the TV reports a phone's picture. Returns whether the result has the id of the sent
 * picture.
 */
async function isRightBesidePhone(tv: SimulatedTv, send: (file: string) => Promise<TransferResult>) {
  const { path, data } = await pictureFile()
  const before = tv.gallery.pieces.length
  const sending = send(path)
  await eventually(() => expect(tv.gallery.pieces.length).toBeGreaterThan(before))
  tv.art.broadcast('image_added', { request_id: 'of the phone', content_id: 'MY_F0001' })
  const { content_id: id } = await sending
  return data.equals(await tv.pictures.originalFile(tv.gallery.find(id)!))
}

test.each<TvOptions>([
  { confirmsWithId: false, listAfterMs: 200 },
  { dates: 'own clock' },
  { dates: 'none' },
  { kind: 'frame-2019', confirmsWithId: true },
])(
  'a picture that a phone sends during an upload isn’t mistaken for the uploaded one: %o',
  async (options) => {
    const { tv, send } = await pair({ kind: 'frame-2022', confirmAfterMs: 300, ...options })
    expect(await isRightBesidePhone(tv, send)).toBe(true)
    expect(await isRightBesidePhone(tv, send)).toBe(true)
  },
)

test('after a late confirmation with the upload’s id, other ids no longer confirm uploads to this TV', async () => {
  const { tv, send } = await pair(
    { kind: 'frame-2019', confirmsWithId: true, confirmAfterMs: 300 },
    { uploadLook: 50 },
  )
  await isRightBesidePhone(tv, send)
  await pause(400)
  expect(await isRightBesidePhone(tv, send)).toBe(true)
})

test.each([{ isFirst: true }, { isFirst: false }])(
  'a picture that has arrived without a confirmation isn’t sent a second time: %o',
  async ({ isFirst }) => {
    const { link, main, tv, send } = await pair({ kind: 'frame-2022' })
    if (!isFirst) await send((await pictureFile()).path)
    const before = tv.gallery.pieces.length
    link.services.limits.uploadConfirmation = 300
    const [silent, cut] = [await pictureFile(), await pictureFile()]
    tv.behaviour.uploadFault = 'never confirms'
    const sent = await send(silent.path)
    expect(silent.data.equals(await tv.pictures.originalFile(tv.gallery.find(sent.content_id)!))).toBe(true)

    tv.behaviour.uploadFault = 'drops the channel with the picture kept'
    await expect(send(cut.path)).rejects.toThrow('the connection closed during upload')
    tv.behaviour.uploadFault = null
    await main.pair(first)
    const { content_id: id, version } = await send(cut.path)
    expect(cut.data.equals(await tv.pictures.originalFile(tv.gallery.find(id)!))).toBe(true)
    expect(version).toBe(tv.gallery.find(id)!.imageDate)
    expect(tv.gallery.pieces).toHaveLength(before + 2)
  },
)

test('a picture whose connection broke at the end isn’t sent again if the TV lists it late', async () => {
  const { main, tv, send } = await pair({ kind: 'frame-2022' }, { uploadLook: 500 })
  await send((await pictureFile()).path)
  Object.assign(tv.behaviour, {
    uploadFault: 'drops the channel with the picture kept',
    listAfterMs: 300,
  })
  const { path } = await pictureFile()
  await expect(send(path)).rejects.toThrow('the connection closed during upload')
  tv.behaviour.uploadFault = null
  await main.pair(first)
  const { content_id } = await send(path)
  expect(tv.gallery.pieces.slice(2)).toMatchObject([{ contentId: content_id }])
})

test('a picture that has arrived while Orvella was ending isn’t sent again after the next start', async () => {
  const { home, link, connection, tv, send } = await pair({
    kind: 'frame-2022',
    uploadFault: 'never confirms',
  })
  const { path } = await pictureFile()
  send(path).catch(() => {})
  await eventually(() => expect(tv.gallery.pieces).toHaveLength(2))
  const next = createTestTvServices(home.lan, {}, new Map(link.stored))
  connection.disconnectForGood()
  tv.behaviour.uploadFault = null
  const again = await next.connection(saved).pair(first)
  const { content_id: id } = await next.services.transfers.uploadToTV(path, first, again)
  expect(tv.gallery.pieces.slice(1)).toMatchObject([{ contentId: id }])
})

test('an unconfirmed picture for one TV isn’t looked for on another TV that has its address now', async () => {
  const { main, tv, otherTv, send } = await pair({
    kind: 'frame-2022',
    uploadFault: 'drops the channel',
  })
  const { path, data } = await pictureFile()
  await expect(send(path)).rejects.toThrow('the connection closed during upload')
  // Gives a picture on the other TV the same date.
  otherTv.gallery.pieces[0]!.imageDate = String(tv.receivedRequests('send_image')[0]!.image_date)
  tv.changeIp('192.168.77.23')
  otherTv.changeIp(first.ip)
  await main.pair(first)
  const { content_id } = await send(path)
  expect(data.equals(await otherTv.pictures.originalFile(otherTv.gallery.find(content_id)!))).toBe(true)
})

test('an upload is aborted when its connection breaks half-way, so that the next attempt leaves only one picture', async () => {
  const { main, tv, send } = await pair({
    kind: 'frame-2022',
    uploadFault: 'drops the channel and reads on',
  })
  const { path } = await pictureFile(30_000_000)
  await expect(send(path)).rejects.toThrow('the connection closed during upload')
  tv.behaviour.uploadFault = null
  await main.pair(first)
  const { content_id } = await send(path)
  expect(tv.gallery.pieces.map(({ contentId }) => contentId)).toEqual(['MY_F0001', content_id])
})

test('an upload fails at once when the TV refuses the picture', async () => {
  const { tv, send } = await pair({ kind: 'frame-2022' })
  const { path } = await pictureFile()
  tv.planAnswer('send_image', { error: '-1' })
  await expect(send(path)).rejects.toThrow("The TV didn't take the picture (error -1). Try again, or")
  expect(await send(path)).toMatchObject({ success: true })
})

test.each([
  { dates: 'as sent', reads: 1 },
  { dates: 'none', reads: 1 },
  { dates: 'own clock', reads: 4 },
  { dates: 'own clock', clockOffBySeconds: 3 * 3600, reads: 4 },
] as const)(
  'the version of a sent picture is its date in the TV’s list, which is read only as often as necessary: %o',
  async ({ reads, ...behaviour }) => {
    const { tv, send } = await pair({ kind: 'frame-2022', ...behaviour })
    for (let i = 0; i < 3; i++) {
      const { content_id, version } = await send((await pictureFile()).path)
      expect(version).toBe(tv.gallery.find(content_id)!.imageDate || null)
    }
    expect(tv.receivedRequests('get_content_list')).toHaveLength(reads)
  },
)

test('on a TV that lists pictures late, their version is the date that was sent along', async () => {
  const { send } = await pair({ kind: 'frame-2022', listAfterMs: 500 }, { uploadLook: 100 })
  for (let i = 0; i < 3; i++) {
    const { image_date, version } = await send((await pictureFile()).path)
    expect(version).toBe(image_date)
  }
})

test('on a TV that lists pictures late and under dates of its own, no version is the date that was sent along', async () => {
  const { tv, send } = await pair(
    { kind: 'frame-2022', dates: 'own clock', listAfterMs: 300 },
    { uploadLook: 1000 },
  )
  for (let i = 0; i < 3; i++) {
    const { content_id, version } = await send((await pictureFile()).path)
    expect([tv.gallery.find(content_id)!.imageDate, null]).toContain(version)
  }
})

test('a TV that never sends its list is not asked for it again and again after a picture', async () => {
  const { tv, send } = await pair(
    { kind: 'frame-2022', answers: { get_content_list: { silent: true } } },
    { artList: 300, uploadLook: 200 },
  )
  const { path } = await pictureFile()
  const sending = send(path)
  await eventually(() => expect(tv.gallery.pieces).toHaveLength(2))
  const before = tv.receivedRequests('get_content_list').length
  await sending
  expect(tv.receivedRequests('get_content_list').length - before).toBeLessThan(4)
})

test('a file that is no picture or too large is not sent', async () => {
  const { tv, send } = await pair({ kind: 'frame-2022' })
  const folder = testFolder()
  writeFileSync(join(folder, 'notes.jpg'), 'no picture')
  await expect(send(join(folder, 'notes.jpg'))).rejects.toThrow()
  await expect(send(join(folder, 'missing.jpg'))).rejects.toThrow('ENOENT')
  const wide = { width: 10_001, height: 1, channels: 3, background: '#000' } as const
  await sharp({ create: wide }).png().toFile(join(folder, 'wide.png'))
  await expect(send(join(folder, 'wide.png'))).rejects.toMatchObject({ code: 'IMAGE_TOO_LARGE' })
  expect(tv.receivedRequests('send_image')).toEqual([])
})

test('the header before a picture has exactly the format that TVs expect', () => {
  const header = sideSocketHeader('JPEG', 2048, 'K')
  const text =
    '{"num": 0, "total": 1, "fileLength": 2048, "fileName": "dummy", "fileType": "JPEG", "secKey": "K", "version": "0.0.1"}'
  expect(header.readUInt32BE()).toBe(text.length)
  expect(header.toString('latin1', 4)).toBe(text)
  expect(formatTvDate(new Date(2025, 2, 7, 9, 5, 1))).toBe('2025:03:07 09:05:01')
  expect(['jpeg', 'PNG', 'gif', 'webp', undefined].map(uploadFileTypeForFormat)).toEqual([
    'JPEG',
    'PNG',
    'GIF',
    'JPEG',
    'JPEG',
  ])
})
