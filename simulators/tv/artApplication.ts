/*
 * Takes each frame from the art channel to its answer. A readable request is logged, waits for its
 * turn and is then carried out by the picture transfers or by the table of answers. Requests, the
 * power key and the slideshow's timer all change the same state, and broadcasts tell the clients
 * about it. Whether the TV answers at all is checked when a frame arrives and again when its
 * answer is due, because this can change in between.
 */
import type { AnswerPlan, TvBehaviour } from './behaviour'
import type { Client, TvChannels } from './channels'
import type { TvEventLog } from './eventLog'
import type { Gallery, Piece } from './gallery'
import type { PictureTransfers } from './pictureTransfers'
import {
  answerNames,
  answerArtRequestOrThrow,
  ArtAppError,
  type ArtApp,
  type ArtRequest,
  type Slideshow,
} from './artAppAnswers'
import { parseUploadFrame } from './transferFormat'

interface Tv {
  behaviour: TvBehaviour
  eventLog: TvEventLog
  gallery: Gallery
  channels: TvChannels
  answersRequests(): boolean
  takeAnswerPlan(requestName: string): AnswerPlan
}

/**
 * `data` is JSON text inside the JSON of the message, so a request is parsed in two steps.
 */
interface Message {
  method?: string
  params?: { event?: string; data?: string; DataOfCmd?: string }
}

/** The TV's art app. It shows pieces and answers requests about them. */
export class ArtApplication implements ArtApp {
  artMode = true
  settings: Record<string, string> = {
    brightness: '5',
    color_temperature: '0',
    motion_timer: '15',
    motion_sensitivity: '2',
    brightness_sensor_setting: 'on',
  }
  slideshow: Slideshow = { value: 'off', type: 'slideshow', category_id: 'MY-C0002' }
  /**
   * Undefined while no slideshow is running. `slideshow` keeps the chosen setting even then.
   */
  private slideshowTimer: NodeJS.Timeout | undefined
  /**
   * The time at which the latest answer without a planned delay is due, in milliseconds.
   */
  private lastAnswerAt = 0

  constructor(
    private readonly tv: Tv,
    private readonly transfers: PictureTransfers,
  ) {}

  get behaviour() {
    return this.tv.behaviour
  }

  get gallery() {
    return this.tv.gallery
  }

  /** Handles a frame that arrived on the art channel. */
  receiveFrame(client: Client, data: Buffer, binary: boolean) {
    const { tv } = this
    if (!tv.answersRequests()) return
    // A binary frame holds a request together with a picture's file. A text frame is the message
    // itself.
    const frame = binary ? parseUploadFrame(data) : null
    const message = parseObjectOrNull<Message>(frame?.message ?? data.toString())
    if (message?.method === 'ms.remote.control') return this.pressKey(String(message.params?.DataOfCmd))
    const request = parseObjectOrNull<ArtRequest>(message?.params?.data)
    if (message?.method !== 'ms.channel.emit' || message.params?.event !== 'art_app_request' || !request)
      return tv.eventLog.record('problem', `Unreadable message: ${data.toString('utf8', 0, 200)}`)

    tv.eventLog.record('request', request.request, request)
    // Such a request is logged but gets no answer. A picture in the same frame as its request
    // skips the queue and its answer plan.
    if (!client.ready) tv.eventLog.record('problem', `${request.request} came before the channel was ready`)
    else if (frame) void this.transfers.receiveInOneFrame(client, request, frame.file)
    else this.answerInTurn(client, request)
  }

  /** Sends an event to all clients that may use the art app. */
  broadcast(event: string, fields: object, except?: Client) {
    for (const client of this.tv.channels.allowedClients)
      if (client !== except) this.tv.channels.sendEvent(client, { event, ...fields })
  }

  /** Shows a piece, and turns Art Mode on. Informs all clients except `askedBy`. */
  show(piece: Piece, askedBy?: Client) {
    this.gallery.current = piece.contentId
    this.broadcast(
      'image_selected',
      { content_id: piece.contentId, category_id: piece.categories[0] },
      askedBy,
    )
    this.setArtMode(true)
    // Needed although `setArtMode` reports changes too: if Art Mode is already on, that method
    // returns early and the new piece would go unreported.
    this.tv.eventLog.reportChange()
  }

  setArtMode(on: boolean) {
    if (on === this.artMode) return
    this.artMode = on
    const value = on ? 'on' : 'off'
    // Both events describe the same change, one in `status` and the other in `value`. They also go
    // to the client whose request caused it.
    this.broadcast('art_mode_changed', { status: value })
    this.broadcast('artmode_status', { value })
    this.tv.eventLog.reportChange()
  }

  get isSlideshowRunning() {
    return this.slideshowTimer !== undefined
  }

  setSlideshow(slideshow: Slideshow) {
    this.slideshow = slideshow
    // Stops the earlier timer first. Otherwise two timers would change the pieces.
    this.pauseSlideshow()
    if (slideshow.value === 'off') return
    // A value of "3" gives 180,000 ms, and the current piece stays for that time first. `unref`
    // lets the process end while the timer is running.
    this.slideshowTimer = setInterval(() => this.showNext(), Number(slideshow.value) * 60_000).unref()
  }

  /**
   * Called when a user chooses a piece. The piece then stays on the screen until the slideshow is set again. Orvella
   * relies on this: it tells its users that showing a picture pauses the slideshow.
   */
  pauseSlideshow() {
    clearInterval(this.slideshowTimer)
    this.slideshowTimer = undefined
  }

  private showNext() {
    const { type, category_id: category } = this.slideshow
    const pieces = this.gallery.pieces.filter((piece) => piece.categories.includes(category))
    const now = pieces.findIndex((piece) => piece.contentId === this.gallery.current)
    // A random step is at least 1 and less than the number of pieces, so the current piece isn't
    // repeated. With four pieces and the third one current, the steps 1 to 3 lead to the fourth,
    // first or second.
    const step = type === 'slideshow' ? 1 : 1 + Math.floor(Math.random() * (pieces.length - 1))
    const next = pieces[(now + step) % pieces.length]
    // `next` is undefined if the category is empty. While Art Mode is off the timer keeps running,
    // but its turns are skipped.
    if (next && this.artMode && this.tv.answersRequests()) this.show(next)
  }

  private pressKey(key: string) {
    this.tv.eventLog.record('key', key)
    if (key === 'KEY_POWER') this.setArtMode(!this.artMode)
  }

  /** Carries out requests in the order in which they arrived, except for those with a planned delay. */
  private answerInTurn(client: Client, request: ArtRequest) {
    // Taken on arrival, so that plans are used up in the order of the requests and not of their
    // answers.
    const plan = this.tv.takeAnswerPlan(request.request)
    const [least, most] = this.behaviour.answerAfterMs
    const now = Date.now()
    let delay = plan.delayMs
    if (delay === undefined) {
      // An answer is due no earlier than the one before it. If the first is due at 150 ms and a
      // second request would be due at 40 ms, the second moves to 150 ms.
      this.lastAnswerAt = Math.max(this.lastAnswerAt, now + least + Math.random() * (most - least))
      delay = this.lastAnswerAt - now
    }
    setTimeout(() => void this.answer(client, request, plan), delay)
  }

  private async answer(client: Client, request: ArtRequest, plan: AnswerPlan) {
    const { tv } = this
    if (!tv.answersRequests()) return
    // A plan with the id null removes the id, and one without an id keeps the client's own.
    const id = plan.id === null ? undefined : (plan.id ?? request.request_id ?? request.id)
    let answer: object | null
    try {
      // Thrown inside the `try`, so that a planned error is sent like a real refusal. The request
      // isn't carried out.
      if (plan.error !== undefined) throw new ArtAppError(plan.error)
      // `??` looks at the returned promise and not at its result. A transfer that ends with null
      // therefore stays unanswered and doesn't reach the table.
      answer = await (this.transfers.answerTransferRequest(client, request) ??
        answerArtRequestOrThrow(this, request, client))
    } catch (error) {
      if (!(error instanceof ArtAppError)) throw error
      if (plan.silent) return
      const code = error.code === '' ? {} : { error_code: error.code }
      return tv.channels.sendEvent(client, { event: 'error', request_id: id, ...code })
    }
    // Comes before the check for silence, because a request without an answer can still have
    // changed something.
    tv.eventLog.reportChange()
    if (!answer || plan.silent) return
    const [first, second] = answerNames[request.request] ?? [request.request, request.request]
    const event = plan.event ?? (this.behaviour.answerNames === 'first' ? first : second)
    // Later fields win, so a plan can replace any part of the answer, even the event's name and
    // the ids.
    tv.channels.sendEvent(client, { event, request_id: id, id, ...answer, ...plan.fields })
  }
}

function parseObjectOrNull<T>(text: string | undefined): T | null {
  try {
    const value: unknown = JSON.parse(text ?? '')
    // `JSON.parse` also accepts "null", numbers and strings, on which the callers couldn't read
    // fields. The type itself isn't checked.
    return value && typeof value === 'object' ? (value as T) : null
  } catch {
    return null
  }
}
