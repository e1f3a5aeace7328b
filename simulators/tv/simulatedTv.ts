import { randomUUID } from 'node:crypto'
import type { NetworkDevice } from '../network'
import { ArtApplication } from './artApplication'
import { tvKinds, type AnswerPlan, type TvBehaviour, type TvKind } from './behaviour'
import { TvChannels, type Client } from './channels'
import { answerHttpRequest } from './httpApi'
import { TvEventLog } from './eventLog'
import { answerDiscoverySearch, wakeOnLanPacket } from './discovery'
import { Gallery } from './gallery'
import { restoreAndKeepSavingTvState } from './savedTvState'
import { Pairing } from './pairing'
import { TvPictures } from './tvPictures'
import { PictureTransfers } from './pictureTransfers'
import { CLOSED_PORT, TvPorts } from './ports'
import type { ArtRequest } from './artAppAnswers'

/** "off" means that the TV has no power. It can't tell its clients, so they notice only later that it is gone. */
export type Power = 'on' | 'standby' | 'off'

export interface TvOptions extends Partial<TvBehaviour> {
  kind?: TvKind
  name?: string
  ip?: string
  /** The number of pieces that the TV has at the start. Ignored if `folder` has the state of an earlier run. */
  pieces?: number
  /** The number of simulated artworks to skip when the first pieces are chosen. Gives several TVs different art. */
  skippedWorks?: number
  /** The folder in which the TV stores its state between runs. Without a folder, the state is only in memory. */
  folder?: string | null
}

const slideshowRequests = [
  'get_slideshow_status',
  'set_slideshow_status',
  'get_auto_rotation_status',
  'set_auto_rotation_status',
]

/**
 * Simulates a Samsung TV in the home network. `behaviour` describes how it acts, `planAnswer` changes its next answers,
 * and `eventLog` records what has happened.
 */
export class SimulatedTv implements NetworkDevice {
  readonly behaviour: TvBehaviour
  readonly eventLog = new TvEventLog()
  readonly gallery = new Gallery()
  readonly pairing = new Pairing(() => this.eventLog.reportChange())
  readonly pictures: TvPictures
  readonly art: ArtApplication
  readonly channels: TvChannels
  readonly servers: TvPorts
  readonly name: string
  readonly mac: string
  readonly id: string
  ip: string
  power: Power = 'on'
  private readonly transfers: PictureTransfers
  private readonly plans = new Map<string, AnswerPlan[]>()
  private readonly savedState: { saveNow(): void } | null

  constructor(options: TvOptions = {}) {
    const {
      kind = 'frame-2024',
      name,
      ip,
      pieces = 12,
      skippedWorks = 0,
      folder = null,
      ...behaviour
    } = options
    const usual: TvBehaviour = tvKinds[kind]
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
    this.gallery.addInitialPieces(pieces, skippedWorks, this.behaviour.hangs)
    this.pictures = new TvPictures(folder)
    this.channels = new TvChannels(this)
    this.servers = new TvPorts(this)
    this.transfers = new PictureTransfers(this)
    this.art = new ArtApplication(this, this.transfers)
    this.savedState = folder ? restoreAndKeepSavingTvState(this, folder) : null
  }

  /** Opens the TV's ports. Orvella only finds the TV if it is also added to a `HomeNetwork`. */
  start() {
    return this.servers.open()
  }

  stop() {
    this.pairing.dismissPrompts()
    this.servers.close()
    this.savedState?.saveNow()
  }

  // What people and the router do with the TV.

  /** Presses "Allow" on the current prompt or, if there is none, on the next one. */
  allowCurrentOrNextClient() {
    this.pairing.answerCurrentOrNextPrompt('allowed')
  }

  denyCurrentOrNextClient() {
    this.pairing.answerCurrentOrNextPrompt('denied')
  }

  /** Removes all clients from the TV's list of allowed devices. */
  forgetClients() {
    this.pairing.forgetClients()
    this.eventLog.reportChange()
  }

  /** Switches the TV on or off. When it is switched on, it shows art, and its clients must connect again. */
  setPower(power: Power) {
    if (power === this.power) return
    if (power === 'standby') this.art.broadcast('go_to_standby', {})
    this.power = power
    this.art.artMode = power === 'on'
    if (power === 'on') {
      // Connections from before the TV fell asleep or lost its power are dead.
      this.servers.cutAllConnections()
    } else {
      this.pairing.dismissPrompts()
      this.channels.pauseReading()
      this.servers.hangOpenTransfers()
    }
    this.eventLog.reportChange()
  }

  /** Adds a picture as if another program had sent it, such as an app on a phone. */
  receivePictureFromPhone(file: Buffer) {
    const upload = { id: randomUUID(), fileType: 'JPEG', size: file.length, imageDate: null }
    return this.transfers.addReceivedPicture(upload, file, null)
  }

  /** Deletes a piece, as the user can do with the remote control. */
  deletePiece(contentId: string) {
    this.gallery.remove(contentId)
    this.art.broadcast('image_deleted', { content_id: contentId })
    this.eventLog.reportChange()
  }

  /** Gives the TV another address, as routers sometimes do. */
  changeIp(ip: string) {
    this.ip = ip
    this.eventLog.reportChange()
  }

  // Methods with which tests change the TV's answers and read what the TV has received.

  /**
   * Changes the TV's next answer to a request with this name. If this is called several times, each call changes one
   * answer, in the order of the calls. `behaviour.answers` changes all answers. `requestName` is the name of a request
   * to the art app, or "device information", "art channel" or "token channel". Uploads to the oldest TVs ignore these
   * plans, but not `behaviour.uploadFault`.
   */
  planAnswer(requestName: string, plan: AnswerPlan) {
    this.plans.set(requestName, [...(this.plans.get(requestName) ?? []), plan])
  }

  /** How the TV answers a request with this name. Each call uses up one answer that was planned with `planAnswer`. */
  takeAnswerPlan(requestName: string): AnswerPlan {
    const planned = this.plans.get(requestName)?.shift()
    if (planned) return planned
    if (!this.behaviour.hasSlideshow && slideshowRequests.includes(requestName)) return { error: '-9' }
    return this.behaviour.answers[requestName] ?? {}
  }

  /** The requests that the art app has received: all of them, or only those with this name. */
  receivedRequests(name?: string): ArtRequest[] {
    return this.eventLog.events.flatMap(({ request }) =>
      request && (!name || request.request === name) ? [request] : [],
    )
  }

  /** Sends a frame to all clients exactly as it is. */
  sendFrameToClients(frame: string | Buffer) {
    for (const client of this.channels.clients) this.channels.send(client, frame)
  }

  /**
   * Closes the connections of all clients with this code. Code 1006 cuts them without a close frame. Works only while
   * the TV is on.
   */
  closeChannels(code: number) {
    for (const client of this.channels.clients) this.channels.close(client, code)
  }

  // Methods for the simulated network and for the other parts of the TV.

  answersRequests() {
    return this.power === 'on'
  }

  /** Whether the TV is asleep and refuses connections. Some sleeping TVs accept connections, but never answer. */
  refusesConnections() {
    return this.power === 'standby' && this.behaviour.asleep === 'refuses'
  }

  get ports(): Record<string, number> {
    const { plain, secure } = this.servers
    return this.refusesConnections()
      ? { 8001: CLOSED_PORT, 8002: CLOSED_PORT }
      : { 8001: plain, 8002: secure }
  }

  readonly answerHttp = answerHttpRequest.bind(null, this)

  receiveArtFrame(client: Client, data: Buffer, binary: boolean) {
    this.art.receiveFrame(client, data, binary)
  }

  receiveDatagram(datagram: Buffer, port: number, answer: (data: Buffer) => void) {
    if (port === 1900 && this.answersRequests()) answerDiscoverySearch(this, datagram.toString(), answer)
    if (port !== 9 || this.power !== 'standby' || !datagram.equals(wakeOnLanPacket(this.mac))) return
    this.eventLog.record('wake', this.mac)
    setTimeout(() => {
      if (this.power === 'standby') this.setPower('on')
    }, this.behaviour.wakesAfterMs).unref()
  }
}
