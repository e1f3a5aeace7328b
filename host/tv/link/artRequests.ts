import type { TvAnswer } from '../../../shared/bridge/tv'
import type { ArtSocket } from './artSocket'
import { answeredId, eventOf, type IncomingFrame } from './incomingFrame'
import type { ArtRequest, OwnRequests } from './ownRequests'
import type { TvTimeLimits } from '../timeLimits'
import { notConnectedError, TvError } from '../tvErrors'

export interface ArtRequestsContext {
  socket(): ArtSocket | null
  ownRequests: OwnRequests
  limits: Pick<TvTimeLimits, 'answer'>
  now(): number
  random(): number
}

/** Which of two names a TV gives an answer differs from model to model. It tells its other guests under them, too. */
export const SELECTED_EVENTS = ['image_selected', 'select_image']
export const DELETED_EVENTS = ['image_deleted', 'delete_image_list']

/** How a request travels to the art application, as text in a message to it. */
export const artRequestEnvelope = (request: object) => ({
  method: 'ms.channel.emit',
  params: { event: 'art_app_request', to: 'host', data: JSON.stringify(request) },
})

/** Questions to the art application of the connected TV, and the wait for their answers. */
export class ArtRequests {
  constructor(private readonly context: ArtRequestsContext) {}

  generateRequestId(): string {
    return `${this.context.now()}-${this.context.random().toString(36).slice(2, 11)}`
  }

  /** Asks and waits: the answer, null when none comes in time, or a TvError for a refusal. */
  ask(
    name: string,
    fields: Record<string, unknown>,
    answerEvents: readonly string[],
    timeoutMs?: number,
    id = this.generateRequestId(),
  ): Promise<TvAnswer | null> {
    return this.artRequest({ request: name, ...fields, id, request_id: id }, answerEvents, timeoutMs)
  }

  async artRequest(
    request: ArtRequest,
    answerEvents: readonly string[],
    timeoutMs?: number,
  ): Promise<TvAnswer | null> {
    this.sendArtRequest(request)
    return this.waitForD2dResponse(request.id, answerEvents, timeoutMs)
  }

  sendArtRequest(request: ArtRequest): void {
    const socket = this.context.socket()
    if (!socket?.isOpen) throw notConnectedError()
    this.context.ownRequests.note(request)
    // When it can't leave, the socket closes, and the wait for the answer ends by its time.
    socket.send(JSON.stringify(artRequestEnvelope(request))).catch(() => {})
  }

  /** The wait stays on the socket it began on, also when the connection has moved to another one. */
  waitForD2dResponse(
    requestId: string,
    answerEvents: readonly string[] = [],
    timeoutMs = this.context.limits.answer,
  ): Promise<TvAnswer | null> {
    const socket = this.context.socket()
    if (!socket?.isOpen) return Promise.resolve(null)
    return new Promise((resolve, reject) => {
      const end = () => {
        clearTimeout(timer)
        stopListening()
      }
      const stopListening = socket.listen(({ answer }: IncomingFrame) => {
        if (!answer || !this.answers(answer, requestId, answerEvents)) return
        end()
        if (answer.event === 'error') reject(new TvError(answer.error_code))
        else resolve(answer)
      })
      const timer = setTimeout(() => {
        end()
        resolve(null)
      }, timeoutMs)
    })
  }

  private answers(answer: TvAnswer, requestId: string, answerEvents: readonly string[]): boolean {
    if (answeredId(answer) === requestId) return true
    return answerEvents.includes(eventOf(answer)) && this.context.ownRequests.answersByName(answer, requestId)
  }
}
