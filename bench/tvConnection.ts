import { randomBytes } from 'node:crypto'
import { EventEmitter, once } from 'node:events'
import { get } from 'node:http'
import { connect, createServer, type AddressInfo } from 'node:net'
import { WebSocket } from 'ws'
import type { Lan } from '../platform/lan'
import { parseArtList } from '../host/tv/art/artOnTv'
import { ArtRequests } from '../host/tv/connection/messages/artRequests'
import { ArtSocket } from '../host/tv/connection/messages/artSocket'
import { SentRequests } from '../host/tv/connection/messages/sentRequests'
import { sendOverSideSocket } from '../host/tv/transfer/sendOverSideSocket'
import { createTestTvServices } from '../host/tv/testTvServices'
import { defaultTimeLimits as limits } from '../host/tv/timeLimits'
import { sideSocketHeader } from '../host/tv/transfer/uploadMessages'
import { startHome } from '../simulators/home'
import { compareWithBaseline, type Comparison } from './compareWithBaseline'

/**
 * Receiving a TV's list of 2,000 pieces while 25 requests for thumbnails are open. Baseline: only parsing the same
 * list.
 */
export async function measureArtListWhileOthersWait(): Promise<Comparison> {
  const pieces = Array.from({ length: 2000 }, (_, i) => ({
    content_id: `MY_F${i}`,
    category_id: 'MY-C0002',
    title: 'A picture whose record takes half a kilobyte. '.repeat(8),
    file_name: `${i}.jpg`,
    image_date: '2025:03:07 09:05:01',
  }))
  const wire = Object.assign(new EventEmitter(), {
    readyState: WebSocket.OPEN,
    send: (_data: string, sent: () => void) => sent(),
  })
  const receiver = { opened() {}, isRightTv: async () => true, received() {}, failed() {}, closed() {} }
  const options = { limits, now: Date.now }
  const socket = new ArtSocket(wire as unknown as WebSocket, { ip: '192.168.77.21' }, receiver, options)
  const requests = new ArtRequests({
    ...options,
    socket: () => socket,
    sentRequests: new SentRequests(),
    random: Math.random,
  })
  const event = 'd2d_service_message'
  const tell = (answer: object) => Buffer.from(JSON.stringify({ event, data: JSON.stringify(answer) }))
  const others = Array.from({ length: 25 }, (_, i) => requests.waitForAnswer(`${i}`, [], 60_000))
  const frame = tell({ event: 'get_content_list', content_list: JSON.stringify(pieces) })

  const result = await compareWithBaseline(
    40,
    async () => {
      const answer = requests.ask('get_content_list', { category: null }, ['get_content_list'])
      wire.emit('message', frame)
      if (parseArtList(await answer).items.length !== 2000) throw new Error('Pieces are missing')
    },
    () => {
      const message = JSON.parse(frame.toString()) as { data: string }
      const answer = JSON.parse(message.data) as { content_list: string }
      return JSON.parse(answer.content_list) as unknown
    },
  )
  others.forEach((_, i) => wire.emit('message', tell({ event: 'get_thumbnail', request_id: `${i}` })))
  await Promise.all(others)
  return result
}

/**
 * Sending a picture of 8 MB over a side socket, which is an extra connection to the TV for this picture. Baseline:
 * writing 8 MB to a plain socket.
 */
export async function measurePictureUpload(): Promise<Comparison> {
  const picture = randomBytes(8_000_000)
  const header = sideSocketHeader('JPEG', picture.length, 'key')
  let arrived = () => {}
  const tv = createServer((socket) => {
    let left = header.length + picture.length
    socket.on('data', ({ length }) => {
      left -= length
      if (left > 0) return
      socket.destroy()
      arrived()
    })
  }).listen(0, '127.0.0.1')
  await once(tv, 'listening')
  const { port } = tv.address() as AddressInfo
  const untilArrived = () => new Promise<void>((resolve) => (arrived = resolve))
  const lan = { tcp: (host: string, to: number) => ({ host, port: to }) } as unknown as Lan
  try {
    return await compareWithBaseline(
      30,
      () => {
        const connInfo = { ip: '127.0.0.1', port }
        const sent = sendOverSideSocket({ lan, connInfo, header, picture, limits, record() {} })
        return Promise.all([untilArrived(), sent])
      },
      () => {
        const socket = connect(port, '127.0.0.1', () => {
          socket.write(header)
          socket.write(picture)
        })
        return Promise.all([untilArrived(), once(socket, 'close')])
      },
    )
  } finally {
    tv.close()
  }
}

/**
 * Connecting to a paired TV, until the TV has accepted the connection. Baseline: only an HTTP request, and opening a
 * web socket until the TV reports that it is ready.
 */
export async function measureConnectingToPairedTv(): Promise<Comparison> {
  const tv = { ip: '192.168.77.21' }
  const home = await startHome({ tvs: [{ kind: 'frame-2024', person: 'allows' }] })
  try {
    const link = createTestTvServices(home.lan)
    const { connection, pair } = link.connection()
    const token = await link.services.tokens.requestAndStoreToken(tv, () => {})
    const rest = home.lan.tcp(tv.ip, 8001)!
    const channel = home.lan.tcp(tv.ip, 8002)!
    const url = `wss://${channel.host}:${channel.port}/api/v2/channels/com.samsung.art-app?name=QmVuY2g=&token=${token}`
    return await compareWithBaseline(
      30,
      async () => {
        await pair(tv)
        connection.disconnectForGood()
      },
      async () => {
        const [response] = (await once(get({ ...rest, path: '/api/v2/', agent: false }), 'response')) as [
          NodeJS.ReadableStream,
        ]
        await once(response.resume(), 'end')
        const socket = new WebSocket(url, { rejectUnauthorized: false })
        await new Promise<void>((resolve) =>
          socket.on('message', (data: Buffer) => data.includes('ms.channel.ready') && resolve()),
        )
        socket.close()
      },
    )
  } finally {
    home.stop()
  }
}
