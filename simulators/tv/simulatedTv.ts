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

/** "off" is a TV without power: whoever was connected hears nothing more, not even that it has gone. */
export type Power = 'on' | 'standby' | 'off'

export interface TvOptions extends Partial<TvBehaviour> {
  kind?: TvKind
  name?: string
  ip?: string
  /** How many pictures hang there from the start, and with which of the works they begin. */
  pieces?: number
  firstWork?: number
  /** Where the TV keeps what it remembers between runs. */
  folder?: string | null
}

const slideshowRequests = [
  'get_slideshow_status',
  'set_slideshow_status',
  'get_auto_rotation_status',
  'set_auto_rotation_status',
]

/**
 * A Samsung TV as the home network sees it. `behaviour` says how it acts, `next` what it does with the next
 * question of one kind, `diary` what has happened to it.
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

  // What a person does.

  /** Chooses Allow, on the prompt that stands there or on the next one. */
  allow() {
    this.pairing.choose('allowed')
  }

  deny() {
    this.pairing.choose('denied')
  }

  /** Takes everyone off the list of allowed devices. */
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
    // It knows nothing of the connections that it had.
    else this.servers.cutAll()
    this.diary.changed()
  }

  /** Has a picture sent by someone else, a phone for instance. */
  receivePicture(file: Buffer) {
    const upload = { id: randomUUID(), fileType: 'JPEG', size: file.length, imageDate: null }
    return this.traffic.keep(upload, file, null)
  }

  /** Deletes a piece with the remote control. */
  deletePiece(contentId: string) {
    this.gallery.remove(contentId)
    this.art.tell('image_deleted', { content_id: contentId })
    this.diary.changed()
  }

  /** The router gives it another address. */
  moveTo(ip: string) {
    this.ip = ip
    this.diary.changed()
  }

  // What a test wants to happen, and to know.

  /** Makes a plan for the next questions of one kind: a request, or one of the others that `planFor` names. */
  next(question: string, plan: AnswerPlan, times = 1) {
    const plans = Array.from({ length: times }, () => plan)
    this.plans.set(question, [...(this.plans.get(question) ?? []), ...plans])
  }

  /** Besides requests, "device information", "art channel" and "token channel" are questions too. */
  planFor(question: string): AnswerPlan {
    const planned = this.plans.get(question)?.shift()
    if (planned) return planned
    if (!this.behaviour.hasSlideshow && slideshowRequests.includes(question)) return { error: '-9' }
    return this.behaviour.answers[question] ?? {}
  }

  /** The requests that the art application has got: all, or those of one name. */
  requests(name?: string): ArtRequest[] {
    return this.diary.events.flatMap(({ request }) =>
      request && (!name || request.request === name) ? [request] : [],
    )
  }

  /** Sends a frame to everyone, as it stands. */
  sendFrame(frame: string | Buffer) {
    for (const client of this.channels.clients) this.channels.send(client, frame)
  }

  /** Closes every channel with this code; 1006 stands for a cut without a close frame. */
  closeChannels(code: number) {
    for (const client of this.channels.clients) this.channels.close(client, code)
  }

  // What comes over the network.

  /** Whether it answers at all. */
  awake() {
    return this.power === 'on' || (this.power === 'standby' && this.behaviour.asleep === 'answers')
  }

  /** Whether it refuses connections; otherwise it takes them and keeps silent. */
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
