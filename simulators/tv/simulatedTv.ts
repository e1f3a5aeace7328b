import { randomUUID } from 'node:crypto'
import type { NetworkHost } from '../network'
import { ArtApplication } from './artApplication'
import { kinds, type AnswerPlan, type TvBehaviour, type TvKind } from './behaviour'
import { TvChannels, type Client } from './channels'
import { answerHttp } from './deviceInformation'
import { Diary } from './diary'
import { answerSearch, wakePacket } from './discovery'
import { Gallery } from './gallery'
import { remember } from './memory'
import { Pairing } from './pairing'
import { TvPictures } from './pictures'
import { PictureTraffic } from './pictureTraffic'
import { CLOSED_PORT, TvPorts } from './ports'
import type { ArtRequest } from './requests'

/** "off" is a TV without power. Its clients aren't told that the connection has ended. */
export type Power = 'on' | 'standby' | 'off'

export interface TvOptions extends Partial<TvBehaviour> {
  kind?: TvKind
  name?: string
  ip?: string
  /**
   * `pieces` is the number of pieces that the TV has at the start. `firstWork` is the index of the first one in the
   * list of works.
   */
  pieces?: number
  firstWork?: number
  /** The folder in which the TV stores its state between runs. */
  folder?: string | null
}

const slideshowRequests = [
  'get_slideshow_status',
  'set_slideshow_status',
  'get_auto_rotation_status',
  'set_auto_rotation_status',
]

/**
 * Simulates a Samsung TV in the home network. `behaviour` describes how it acts, `planNext` changes its next answers,
 * and `diary` records what has happened.
 */
export class SimulatedTv implements NetworkHost {
  readonly behaviour: TvBehaviour
  readonly diary = new Diary()
  readonly gallery = new Gallery()
  readonly pairing = new Pairing(() => this.diary.changed())
  readonly pictures: TvPictures
  readonly art: ArtApplication
  readonly channels: TvChannels
  readonly servers: TvPorts
  readonly name: string
  readonly mac: string
  readonly id: string
  ip: string
  power: Power = 'on'
  private readonly traffic: PictureTraffic
  private readonly plans = new Map<string, AnswerPlan[]>()
  private readonly save: () => void

  constructor(options: TvOptions = {}) {
    const { kind = 'frame-2024', name, ip, pieces = 12, firstWork = 0, folder = null, ...behaviour } = options
    const usual: TvBehaviour = kinds[kind]
    this.behaviour = {
      ...usual,
      ...behaviour,
      device: { ...usual.device, ...behaviour.device },
      answers: { ...usual.answers, ...behaviour.answers },
    }
    this.name = name ?? 'Living Room'
    this.ip = ip ?? '192.168.77.21'
    const number = Number(this.ip.split('.')[3]).toString(16).padStart(2, '0')
    this.mac = `a4:30:7a:0b:1c:${number}`
    this.id = `uuid:5f0c1a8e-3d52-4c6b-9e7a-a4307a0b1c${number}`
    this.gallery.fill(pieces, firstWork, this.behaviour.hangs)
    this.pictures = new TvPictures(folder)
    this.channels = new TvChannels(this)
    this.servers = new TvPorts(this)
    this.traffic = new PictureTraffic(this)
    this.art = new ArtApplication(this, this.traffic)
    this.save = folder ? remember(this, folder) : () => undefined
  }

  start() {
    return this.servers.open()
  }

  stop() {
    this.pairing.dismiss()
    this.servers.close()
    this.save()
  }

  // Actions of a person in front of the TV.

  /** Presses "Allow" on the current prompt or, if there is none, on the next one. */
  allow() {
    this.pairing.choose('allowed')
  }

  deny() {
    this.pairing.choose('denied')
  }

  /** Removes all clients from the TV's list of allowed devices. */
  forgetClients() {
    this.pairing.forget()
    this.diary.changed()
  }

  setPower(power: Power) {
    if (power === this.power) return
    if (power === 'standby') this.art.tell('go_to_standby', {})
    const answered = this.awake()
    this.power = power
    this.art.artMode = power === 'on'
    if (!this.awake()) {
      this.pairing.dismiss()
      this.channels.freeze()
      this.servers.freezeSideSockets()
    } else if (answered) this.art.tell('wakeup', {})
    // A TV that was off no longer knows its old connections.
    else this.servers.cutAll()
    this.diary.changed()
  }

  /** Adds a picture as if another program had sent it, such as an app on a phone. */
  receivePicture(file: Buffer) {
    const upload = { id: randomUUID(), fileType: 'JPEG', size: file.length, imageDate: null }
    return this.traffic.keep(upload, file, null)
  }

  /** Deletes a piece as if somebody had done it with the remote control. */
  deletePiece(contentId: string) {
    this.gallery.remove(contentId)
    this.art.tell('image_deleted', { content_id: contentId })
    this.diary.changed()
  }

  /** Gives the TV another address, as routers sometimes do. */
  moveTo(ip: string) {
    this.ip = ip
    this.diary.changed()
  }

  // For tests: planned answers, and what the TV has received.

  /** Plans the answer to the next requests with this name. `planFor` tells which other names are possible. */
  planNext(question: string, plan: AnswerPlan, times = 1) {
    const plans = Array.from({ length: times }, () => plan)
    this.plans.set(question, [...(this.plans.get(question) ?? []), ...plans])
  }

  /**
   * How the TV answers a question. Each call uses up one planned answer. A question is the name of a request to the art
   * app, or "device information", "art channel" or "token channel".
   */
  planFor(question: string): AnswerPlan {
    const planned = this.plans.get(question)?.shift()
    if (planned) return planned
    if (!this.behaviour.hasSlideshow && slideshowRequests.includes(question)) return { error: '-9' }
    return this.behaviour.answers[question] ?? {}
  }

  /** The requests that the art app has received: all of them, or only those with this name. */
  requests(name?: string): ArtRequest[] {
    return this.diary.events.flatMap(({ request }) =>
      request && (!name || request.request === name) ? [request] : [],
    )
  }

  /** Sends a frame unchanged to all clients. */
  sendFrame(frame: string | Buffer) {
    for (const client of this.channels.clients) this.channels.send(client, frame)
  }

  /** Closes all channels with this code. 1006 cuts them without a close frame. */
  closeChannels(code: number) {
    for (const client of this.channels.clients) this.channels.close(client, code)
  }

  // The TV's side of the network.

  /** Whether the TV answers requests. */
  awake() {
    return this.power === 'on' || (this.power === 'standby' && this.behaviour.asleep === 'answers')
  }

  /** Whether the TV refuses connections. If it neither refuses them nor is awake, it accepts them but never answers. */
  refuses() {
    return this.power === 'standby' && this.behaviour.asleep === 'refuses'
  }

  get ports(): Record<string, number> {
    const { plain, secure } = this.servers
    return this.refuses() ? { 8001: CLOSED_PORT, 8002: CLOSED_PORT } : { 8001: plain, 8002: secure }
  }

  readonly answerHttp = answerHttp.bind(null, this)

  received(client: Client, data: Buffer, binary: boolean) {
    this.art.receive(client, data, binary)
  }

  receive(datagram: Buffer, port: number, answer: (data: Buffer) => void) {
    if (port === 1900 && this.awake()) answerSearch(this, datagram.toString(), answer)
    if (port !== 9 || this.power !== 'standby' || !datagram.equals(wakePacket(this.mac))) return
    this.diary.record('wake', this.mac)
    setTimeout(() => {
      if (this.power === 'standby') this.setPower('on')
    }, this.behaviour.wakesAfterMs).unref()
  }
}
