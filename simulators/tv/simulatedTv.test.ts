import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { connect as connectSecurely } from 'node:tls'
import { afterEach, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { startHome, type SimulatedHome } from '../home'

const NAME = Buffer.from('Orvella').toString('base64')
let home: SimulatedHome

afterEach(() => home.stop())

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
  socket.on('message', (data: Buffer) => {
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

test('a 2024 TV hands out a token, lists its art and keeps a picture byte for byte', async () => {
  home = await startHome({ tvs: [{ kind: 'frame-2024', pieces: 6 }] })
  const [tv] = home.tvs
  const remote = await connect(8002, 'samsung.remote.control', '&token=None')
  tv?.allow()
  const { data } = await remote.until(({ event }) => event === 'ms.channel.connect')

  const art = await connect(8002, 'com.samsung.art-app', `&token=${data?.token}`)
  await art.until(({ event }) => event === 'ms.channel.ready')
  const list = await art.ask({ request: 'get_content_list', category: null }, 'list')
  expect(JSON.parse(String(list.content_list))).toHaveLength(7)

  const picture = randomBytes(5_000_000)
  const ready = await art.ask(
    {
      request: 'send_image',
      file_type: 'JPEG',
      file_size: picture.length,
      image_date: '2025:03:07 09:05:01',
    },
    'upload',
  )
  const { ip, port, key, secured } = JSON.parse(String(ready.conn_info)) as {
    ip: string
    port: number
    key: string
    secured: boolean
  }
  expect(secured).toBe(true)
  const side = connectSecurely({ ...home.lan.tcp(ip, port), rejectUnauthorized: false })
  const header =
    `{"num": 0, "total": 1, "fileLength": 5000000, "fileName": "dummy", "fileType": "JPEG", ` +
    `"secKey": "${key}", "version": "0.0.1"}`
  const length = Buffer.alloc(4)
  length.writeUInt32BE(header.length)
  side.write(Buffer.concat([length, Buffer.from(header), picture]))

  const { inner } = await art.until(({ inner }) => inner?.event === 'image_added')
  const piece = tv?.gallery.find(inner?.content_id)
  expect(piece?.imageDate).toBe('2025:03:07 09:05:01')
  expect(piece && picture.equals(await tv!.pictures.get(piece))).toBe(true)
  side.destroy()
})

test('a 2019 TV asks on its screen and takes a picture as one binary frame', async () => {
  home = await startHome({ tvs: [{ kind: 'frame-2019', pieces: 0 }] })
  const [tv] = home.tvs
  const art = await connect(8001, 'com.samsung.art-app', '')
  await art.until(({ event }) => event === 'ms.channel.unauthorized')
  tv?.allow()
  await art.until(({ event }) => event === 'ms.channel.ready')

  const picture = randomBytes(5_000_000)
  const data = JSON.stringify({ request: 'send_image', file_type: 'JPEG', matte_id: 'none', id: 'upload' })
  const header = Buffer.from(
    JSON.stringify({ method: 'ms.channel.emit', params: { data, to: 'host', event: 'art_app_request' } }),
  )
  art.socket.send(Buffer.concat([Buffer.from([header.length >> 8, header.length & 255]), header, picture]))
  const { inner } = await art.until(({ inner }) => inner?.event === 'image_added')
  const piece = tv?.gallery.find(inner?.content_id)
  expect(piece && picture.equals(await tv!.pictures.get(piece))).toBe(true)
})
