import { randomUUID } from 'node:crypto'
import type { NetworkHost } from '../network'
import { ArtApplication } from './artApplication'
import { kinds, type AnswerPlan, type TvBehaviour, type TvKind } from './behaviour'
import { TvChannels, type Client } from './channels'
import { Diary } from './diary'
import { answerHttp } from './deviceInformation'
import { answerSearch, wakePacket } from './discovery'
import { Gallery } from './gallery'
import { Pairing } from './pairing'
import { TvPictures } from './pictures'
import { PictureTraffic } from './pictureTraffic'
import { CLOSED_PORT, TvPorts, type Power } from './ports'
import type { ArtRequest } from './requests'

export interface TvOptions extends Partial<TvBehaviour> {
  kind?: TvKind
  name?: string
  ip?: string
  /** How many pictures hang there from the start. */
  pieces?: number
}

/**
 * A Samsung TV as the home network sees it. `behaviour` says how it acts, `next` what it does with the next
 * question of one kind, `diary` what has happened to it.
 */
export class SimulatedTv implements NetworkHost {
  readonly behaviour: TvBehaviour
  readonly diary = new Diary()
  readonly gallery = new Gallery()
  readonly pairing = new Pairing(() => this.diary.changed())
  readonly pictures = new TvPictures(null)
  readonly art: ArtApplication
  readonly channels: TvChannels
  readonly servers: TvPorts
  readonly traffic: PictureTraffic
  readonly id = randomUUID()
  readonly name: string
  readonly mac: string
  ip: string
  power: Power = 'on'
  private readonly plans = new Map<string, AnswerPlan[]>()

  constructor({ kind = 'frame-2024', name, ip, pieces = 12, ...behaviour }: TvOptions = {}) {
    this.behaviour = { ...structuredClone<TvBehaviour>(kinds[kind]), ...behaviour }
    this.name = name ?? 'Living Room'
    this.ip = ip ?? '192.168.77.21'
    this.mac = `a4:30:7a:0b:1c:${Number(this.ip.split('.')[3]).toString(16).padStart(2, '0')}`
    this.gallery.fill(pieces)
    this.channels = new TvChannels(this)
    this.servers = new TvPorts(this)
    this.traffic = new PictureTraffic(this)
    this.art = new ArtApplication(this)
  }

  start() {
    return this.servers.open()
  }

  stop() {
    this.pairing.dismiss()
    this.servers.close()
  }

  awake() {
    return this.power === 'on'
  }

  /** What happens to connections while the TV isn't on. */
  get away(): 'refuses' | 'silent' {
    return this.power === 'standby' ? this.behaviour.asleep : 'silent'
  }

  get ports(): Record<string, number> {
    const closed = !this.awake() && this.away === 'refuses'
    return {
      8001: closed ? CLOSED_PORT : this.servers.plain,
      8002: closed ? CLOSED_PORT : this.servers.secure,
    }
  }

  /** Chooses Allow, on the prompt that stands there or on the next one. */
  allow() {
    this.pairing.choose('allowed')
  }

  deny() {
    this.pairing.choose('denied')
  }

  setPower(power: Power) {
    if (power === this.power) return
    if (power === 'standby') this.art.tell('go_to_standby', {})
    this.power = power
    if (power === 'on') {
      // It knows nothing of the connections it had.
      this.servers.cutAll()
      this.art.artMode = true
    } else {
      this.pairing.dismiss()
      for (const client of this.channels.clients) client.socket.pause()
      this.servers.freezeSideSockets()
    }
    this.diary.changed()
  }

  /** Makes a plan for the next questions of one kind: a request, or one of the questions of `planFor`. */
  next(question: string, plan: AnswerPlan, times = 1) {
    this.plans.set(question, [...(this.plans.get(question) ?? []), ...Array<AnswerPlan>(times).fill(plan)])
  }

  /** Besides requests, "device information", "art channel" and "token channel" are questions too. */
  planFor(question: string): AnswerPlan {
    return this.plans.get(question)?.shift() ?? this.behaviour.answers[question] ?? {}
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

  received(client: Client, data: Buffer, binary: boolean) {
    this.art.receive(client, data, binary)
  }

  answerHttp = answerHttp.bind(null, this)

  receive(datagram: Buffer, port: number, answer: (data: Buffer) => void) {
    if (port === 1900 && this.awake()) answerSearch(this, datagram.toString(), answer)
    if (port !== 9 || this.power !== 'standby' || !datagram.equals(wakePacket(this.mac))) return
    this.diary.record('wake', this.mac)
    setTimeout(() => {
      if (this.power === 'standby') this.setPower('on')
    }, this.behaviour.wakesAfterMs).unref()
  }
}
