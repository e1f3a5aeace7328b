import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { setTimeout as pause } from 'node:timers/promises'
import { WebSocket, WebSocketServer, type RawData } from 'ws'
import type { AnswerPlan, TvBehaviour } from './behaviour'
import type { TvEventLog } from './eventLog'
import type { Choice, Pairing } from './pairing'

const ART_CHANNEL = '/api/v2/channels/com.samsung.art-app'
const TOKEN_CHANNEL = '/api/v2/channels/samsung.remote.control'

/** The time between telling a client that it was refused and closing its connection. */
const HANGS_UP_AFTER_MS = 500

/** A program that is connected to one of the TV's channels. */
export interface Client {
  socket: WebSocket
  /**
   * The stream below the web socket. `TvChannels.close` writes an invalid frame to it, which the package `ws` refuses
   * to send.
   */
  wire: Duplex
  name: string
  ready: boolean
}

interface Tv {
  behaviour: TvBehaviour
  pairing: Pairing
  eventLog: TvEventLog
  answersRequests(): boolean
  takeAnswerPlan(requestName: string): AnswerPlan
  receiveArtFrame(client: Client, data: Buffer, binary: boolean): void
}

/** The TV's two web-socket channels: one for the art app, and one for the remote control, which also issues tokens. */
export class TvChannels {
  readonly clients = new Set<Client>()
  private readonly server = new WebSocketServer({ noServer: true, autoPong: false, maxPayload: 256 << 20 })

  constructor(private readonly tv: Tv) {}

  acceptWebSocket(request: IncomingMessage, wire: Duplex, head: Buffer, secure: boolean) {
    const { tv } = this
    const url = new URL(request.url ?? '/', 'ws://tv')
    const name = Buffer.from(url.searchParams.get('name') ?? '', 'base64').toString()
    wire.on('error', () => undefined)
    if (!tv.behaviour.finishesHandshakes || !tv.answersRequests()) return
    if (url.pathname !== ART_CHANNEL && url.pathname !== TOKEN_CHANNEL) return void wire.destroy()

    this.server.handleUpgrade(request, wire, head, (socket) => {
      tv.eventLog.record('connection', url.pathname === ART_CHANNEL ? 'art channel' : 'token channel')
      const client: Client = { socket, wire, name, ready: false }
      this.clients.add(client)
      socket.on('close', () => this.clients.delete(client))
      socket.on('error', () => undefined)
      socket.on('ping', (data) => {
        if (tv.behaviour.answersPings) socket.pong(data)
      })
      if (url.pathname === TOKEN_CHANNEL) return void this.askAndIssueToken(client)
      socket.on('message', (data, binary) => tv.receiveArtFrame(client, bytesOf(data), binary))
      void this.admitOrRefuseClient(client, secure ? url.searchParams.get('token') : null)
    })
  }

  /** Sends a message to a client if the TV is awake and the client is still connected. */
  send(client: Client, message: object | string | Buffer) {
    if (!this.tv.answersRequests() || client.socket.readyState !== WebSocket.OPEN) return
    client.socket.send(
      typeof message === 'string' || Buffer.isBuffer(message) ? message : JSON.stringify(message),
    )
  }

  /** Sends an answer or an event of the art app. */
  sendEvent(client: Client, message: object) {
    this.send(client, { event: 'd2d_service_message', data: JSON.stringify(message) })
  }

  /** The clients that are allowed to use the art app. */
  get allowedClients() {
    return [...this.clients].filter((client) => client.ready)
  }

  /** Stops reading from all clients, as a sleeping TV does. The TV then doesn't notice when a client disconnects. */
  pauseReading() {
    for (const { socket } of this.clients) socket.pause()
  }

  /**
   * Closes a client's connection. Code 1006 cuts the connection without a close frame. Code 1005 simulates a faulty TV,
   * which sends a close frame with this code although the standard forbids it. Works only while the TV is on.
   */
  close(client: Client, code: number) {
    if (!this.tv.answersRequests()) return
    if (code === 1006) client.socket.terminate()
    else if (code === 1005) client.wire.write(Buffer.from([0x88, 2, code >> 8, code & 0xff]))
    else client.socket.close(code)
  }

  private async admitOrRefuseClient(client: Client, token: string | null) {
    const { behaviour, pairing } = this.tv
    const plan = this.tv.takeAnswerPlan('art channel')
    if (plan.delayMs) await pause(plan.delayMs)
    const known = pairing.tokens.get(token ?? '')
    if (plan.silent) return
    if (plan.event === 'close') this.close(client, 1000)
    else if (plan.event) this.refuseClient(client, plan.event)
    else if (behaviour.pairing === 'allow') void this.admitKnownOrAskUser(client)
    else if (known === 'honoured') this.admitClient(client, { token })
    else this.refuseClient(client, known === 'forgotten' ? 'ms.channel.timeOut' : 'ms.channel.unauthorized')
  }

  private async admitKnownOrAskUser(client: Client) {
    const { pairing } = this.tv
    if (pairing.allowed.has(client.name)) return this.admitClient(client)
    this.send(client, { event: 'ms.channel.unauthorized' })
    const choice = await this.askWhetherToAllow(client)
    if (choice === 'allowed') {
      pairing.allowed.add(client.name)
      client.ready = true
      this.send(client, { event: 'ms.channel.ready' })
    } else if (choice === 'denied') this.close(client, 1006)
    else if (this.tv.behaviour.timeOutEvent) this.refuseClient(client, this.tv.behaviour.timeOutEvent)
  }

  /** Lets a client use the art app. Like real TVs, repeats the client's name and token in the answer. */
  private admitClient(client: Client, said: object = {}) {
    client.ready = true
    const guest = { attributes: { name: client.name, ...said }, isHost: false }
    this.send(client, { event: 'ms.channel.connect', data: { clients: [guest] } })
    this.send(client, { event: 'ms.channel.ready' })
  }

  private refuseClient(client: Client, event: string) {
    this.send(client, { event })
    setTimeout(() => this.close(client, 1000), HANGS_UP_AFTER_MS).unref()
  }

  private async askAndIssueToken(client: Client) {
    const { tv } = this
    const plan = tv.takeAnswerPlan('token channel')
    if (plan.silent) return
    if (plan.event === 'close') return this.close(client, 1000)
    if (plan.event) return this.send(client, { event: plan.event })

    if (tv.behaviour.tokenComesLate) {
      this.send(client, { event: 'ms.channel.connect', data: { token: 'None' } })
      this.send(client, { event: 'ms.channel.connect', data: {} })
    }
    const choice = await this.askWhetherToAllow(client)
    if (choice === 'allowed')
      this.send(client, { event: 'ms.channel.connect', data: { token: tv.pairing.issueToken() } })
    else if (choice === 'denied') this.send(client, { event: 'ms.channel.unauthorized' })
    else if (tv.behaviour.timeOutEvent) this.send(client, { event: tv.behaviour.timeOutEvent })
  }

  private askWhetherToAllow(client: Client): Promise<Choice> {
    const { behaviour, pairing } = this.tv
    this.tv.eventLog.record('prompt', client.name)
    if (behaviour.person === 'allows') return Promise.resolve('allowed')
    if (behaviour.person === 'denies') return Promise.resolve('denied')
    return pairing.showPrompt(client.name, behaviour.promptMs)
  }
}

function bytesOf(data: RawData) {
  return Array.isArray(data) ? Buffer.concat(data) : (data as Buffer)
}
