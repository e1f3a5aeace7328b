import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { connect as connectPlainly } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { connect as connectSecurely } from 'node:tls'
import sharp from 'sharp'
import { afterEach, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { startHome, type SimulatedHome } from '../home'
import type { SimulatedTv, TvOptions } from './simulatedTv'

const NAME = Buffer.from('Orvella').toString('base64')
let home: SimulatedHome

afterEach(() => home.stop())

async function hang(options: TvOptions) {
  home = await startHome({ tvs: [{ pieces: 0, ...options }] })
  return home.tvs[0]!
}

interface Message {
  event: string
  data?: { token?: string }
  inner?: Record<string, unknown>
}

/** A client that knows the wire and nothing else. */
async function connect(port: 8001 | 8002, channel: string, query: string) {
  const at = home.lan.tcp('192.168.77.21', port)
  const scheme = port === 8002 ? 'wss' : 'ws'
  const url = `${scheme}://${at?.host}:${at?.port}/api/v2/channels/${channel}?name=${NAME}${query}`
  const socket = new WebSocket(url, { rejectUnauthorized: false })
  const messages: Message[] = []
  let heard = () => {}
  socket.on('message', (data: Buffer, binary) => {
    if (binary) return
    const message = JSON.parse(data.toString()) as { event: string; data: string }
    messages.push(
      message.event === 'd2d_service_message'
        ? { event: message.event, inner: JSON.parse(message.data) as Record<string, unknown> }
        : (message as unknown as Message),
    )
    heard()
  })
  await once(socket, 'open')

  async function until(matches: (message: Message) => boolean): Promise<Message> {
    for (;;) {
      const found = messages.find(matches)
      if (found) return found
      await new Promise<void>((resolve) => (heard = resolve))
    }
  }
  return {
    socket,
    until,
    ask(request: object, id: string) {
      const data = JSON.stringify({ ...request, id, request_id: id })
      const params = { event: 'art_app_request', to: 'host', data }
      socket.send(JSON.stringify({ method: 'ms.channel.emit', params }))
      return until(({ inner }) => inner?.request_id === id).then(({ inner }) => inner ?? {})
    },
  }
}

/** Pairs as the TV wants it, with a person who always chooses Allow. */
async function enter(tv: SimulatedTv) {
  tv.behaviour.person = 'allows'
  let query = ''
  if (tv.behaviour.pairing === 'token') {
    const remote = await connect(8002, 'samsung.remote.control', '&token=None')
    const { data } = await remote.until(({ event }) => event === 'ms.channel.connect')
    remote.socket.terminate()
    query = `&token=${data?.token}`
  }
  const art = await connect(query ? 8002 : 8001, 'com.samsung.art-app', query)
  await art.until(({ event }) => event === 'ms.channel.ready')
  return art
}

/** The side socket that a TV has named. */
function reach(connection: unknown) {
  const { ip, port, key, secured } = JSON.parse(String(connection)) as {
    ip: string
    port: number
    key: string
    secured: boolean
  }
  const at = home.lan.tcp(ip, port)!
  return { key, socket: secured ? connectSecurely({ ...at, rejectUnauthorized: false }) : connectPlainly(at) }
}

test('a 2024 TV hands out a token, lists its art and keeps a picture byte for byte', async () => {
  const tv = await hang({ kind: 'frame-2024', pieces: 6 })
  const remote = await connect(8002, 'samsung.remote.control', '&token=None')
  tv.allow()
  const { data } = await remote.until(({ event }) => event === 'ms.channel.connect')

  const art = await connect(8002, 'com.samsung.art-app', `&token=${data?.token}`)
  await art.until(({ event }) => event === 'ms.channel.ready')
  const list = await art.ask({ request: 'get_content_list', category: null }, 'list')
  expect(JSON.parse(String(list.content_list))).toHaveLength(7)

  const picture = randomBytes(5_000_000)
  const details = { file_type: 'JPEG', file_size: picture.length, image_date: '2025:03:07 09:05:01' }
  const ready = await art.ask({ request: 'send_image', ...details }, 'upload')
  const { key, socket } = reach(ready.conn_info)
  const header =
    `{"num": 0, "total": 1, "fileLength": 5000000, "fileName": "dummy", "fileType": "JPEG", ` +
    `"secKey": "${key}", "version": "0.0.1"}`
  const length = Buffer.alloc(4)
  length.writeUInt32BE(header.length)
  socket.write(Buffer.concat([length, Buffer.from(header), picture]))

  const { inner } = await art.until(({ inner }) => inner?.event === 'image_added')
  const piece = tv.gallery.find(inner?.content_id)!
  expect(piece.imageDate).toBe('2025:03:07 09:05:01')
  expect(picture.equals(await tv.pictures.get(piece))).toBe(true)
  socket.destroy()
})

test('a 2019 TV asks on its screen and takes a picture as one binary frame', async () => {
  const tv = await hang({ kind: 'frame-2019' })
  const art = await connect(8001, 'com.samsung.art-app', '')
  await art.until(({ event }) => event === 'ms.channel.unauthorized')
  tv.allow()
  await art.until(({ event }) => event === 'ms.channel.ready')

  const picture = randomBytes(5_000_000)
  const data = JSON.stringify({ request: 'send_image', file_type: 'JPEG', matte_id: 'none', id: 'upload' })
  const header = Buffer.from(
    JSON.stringify({ method: 'ms.channel.emit', params: { data, to: 'host', event: 'art_app_request' } }),
  )
  art.socket.send(Buffer.concat([Buffer.from([header.length >> 8, header.length & 255]), header, picture]))
  const { inner } = await art.until(({ inner }) => inner?.event === 'image_added')
  expect(picture.equals(await tv.pictures.get(tv.gallery.find(inner?.content_id)!))).toBe(true)
})

test.each(['frame-2022', 'frame-2024'] as const)('a %s hands out thumbnails on a socket', async (kind) => {
  const art = await enter(await hang({ kind, pieces: 1 }))
  const request = { request: 'get_thumbnail_list', content_id_list: [{ content_id: 'MY_F0001' }] }
  const answer = await art.ask(request, 'thumbnail')
  const bytes = await buffer(reach(answer.conn_info).socket)
  const end = 4 + bytes.readUInt32BE(0)
  const picture = bytes.subarray(end)
  expect(JSON.parse(bytes.toString('utf8', 4, end))).toEqual({ fileLength: picture.length })
  expect(await sharp(picture).metadata()).toMatchObject({ format: 'jpeg', width: 480, height: 270 })
})

test('a 2019 TV sends a thumbnail as one binary frame', async () => {
  const art = await enter(await hang({ kind: 'frame-2019', pieces: 1 }))
  const frames = new Promise<Buffer>((resolve) =>
    art.socket.on('message', (data: Buffer, binary) => binary && resolve(data)),
  )
  void art.ask({ request: 'get_thumbnail', content_id: 'MY_F0001' }, 'thumbnail')
  const frame = await frames
  const end = 2 + frame.readUInt16BE(0)
  const header = JSON.parse(frame.toString('utf8', 2, end)) as { data: string }
  const { request_id: id, fileLength } = JSON.parse(header.data) as { request_id: string; fileLength: number }
  expect([id, fileLength]).toEqual(['thumbnail', frame.length - end])
  expect(await sharp(frame.subarray(end)).metadata()).toMatchObject({ format: 'jpeg' })
})

test('refusals tell the old TVs from the new ones', async () => {
  const old = await enter(await hang({ kind: 'frame-2021' }))
  expect(await old.ask({ request: 'get_slideshow_status' }, '1')).toMatchObject({
    event: 'error',
    error_code: '-9',
  })
  expect(await old.ask({ request: 'get_auto_rotation_status' }, '2')).toMatchObject({ value: 'off' })
  home.stop()

  const tv = await hang({ kind: 'frame-2024', pieces: 6 })
  const art = await enter(tv)
  const refused = [
    [{ request: 'set_slideshow_status', value: '0', type: 'slideshow', category_id: 'MY-C0002' }, '-7'],
    [{ request: 'select_image', content_id: 'MY_F0001', category_id: 'MY-C0008', show: true }, '-7'],
    [{ request: 'delete_image_list', content_id_list: [{ content_id: 'SAM-S0006' }] }, '-10'],
    [{ request: 'make_coffee' }, '-9'],
  ] as const
  for (const [request, code] of refused)
    expect(await art.ask(request, request.request)).toMatchObject({ event: 'error', error_code: code })
  expect(tv.gallery.pieces).toHaveLength(6)
})

test('a saved token that the TV has forgotten gets a time-out without a welcome', async () => {
  const tv = await hang({ kind: 'frame-2024' })
  const token = tv.pairing.newToken()
  tv.forgetClients()
  const art = await connect(8002, 'com.samsung.art-app', `&token=${token}`)
  const first = await art.until(() => true)
  expect(first.event).toBe('ms.channel.timeOut')
})

test('without power a TV keeps silent, and with it old connections are gone', async () => {
  const tv = await hang({ kind: 'frame-2022' })
  const art = await enter(tv)
  let pongs = 0
  art.socket.on('pong', () => pongs++)
  art.socket.ping()
  await once(art.socket, 'pong')

  tv.setPower('off')
  art.socket.ping()
  const at = home.lan.tcp('192.168.77.21', 8001)!
  await expect(
    fetch(`http://${at.host}:${at.port}/api/v2/`, { signal: AbortSignal.timeout(80) }),
  ).rejects.toThrow(/timeout/)
  expect([pongs, art.socket.readyState]).toEqual([1, WebSocket.OPEN])

  tv.setPower('on')
  const [code] = (await once(art.socket, 'close')) as [number]
  expect(code).toBe(1006)
})

test('a TV remembers its art and its guests from one run to the next', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'orvella-simulated-tv-'))
  const before = await hang({ folder, pieces: 3 })
  const token = before.pairing.newToken()
  const { contentId } = await before.receivePicture(Buffer.from('a picture'))
  before.deletePiece('MY_F0001')
  home.stop()

  const after = await hang({ folder, pieces: 3 })
  expect(after.gallery.pieces.map((piece) => piece.contentId)).toEqual(['MY_F0002', 'MY_F0003', contentId])
  expect(await after.pictures.get(after.gallery.find(contentId)!)).toEqual(Buffer.from('a picture'))
  const art = await connect(8002, 'com.samsung.art-app', `&token=${token}`)
  await art.until(({ event }) => event === 'ms.channel.ready')
  home.stop()
  await rm(folder, { recursive: true })
})
