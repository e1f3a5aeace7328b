import type { TvAnswer } from '../../../../shared/bridge/tv'
import type { ArtSocket } from './artSocket'
import { requestIdOf, eventNameOf, type NoAnswer, type ParsedMessage } from './tvMessage'
import type { ArtRequest, SentRequests } from './sentRequests'
import type { TvTimeLimits } from '../../timeLimits'
import { notConnectedError } from '../../tvErrors'
import { TvRefusalError } from '../../tvRefusals'

export interface ArtRequestsContext {
  socket(): ArtSocket | null
  sentRequests: SentRequests
  limits: Pick<TvTimeLimits, 'answer'>
  now(): number
  random(): number
}

/**
 * The events that confirm the selection or deletion of a piece. Each event has two names, and the TV's model decides
 * which one it uses. All clients of the TV get the event.
 */
export const SELECTED_EVENTS = ['image_selected', 'select_image']

export const DELETED_EVENTS = ['image_deleted', 'delete_image_list']

/** The message that carries a request to the TV's art application. It still has to be converted to JSON. */
export const wrapArtRequest = (request: object): { method: string; params: object } => ({
  method: 'ms.channel.emit',
  params: { event: 'art_app_request', to: 'host', data: JSON.stringify(request) },
})

/** Sends requests to the TV's art application, and waits for the answers. */
export class ArtRequests {
  constructor(protected readonly context: ArtRequestsContext) {}

  generateRequestId(): string {
    return `${this.context.now()}-${this.context.random().toString(36).slice(2, 11)}`
  }

  /**
   * Sends a request. Resolves with the answer, or with null if none comes in time. Rejects with a TvRefusalError if the
   * TV refuses, and with the code NOT_CONNECTED if the connection is closed or closes before the answer.
   */
  ask(
    name: string,
    fields: Record<string, unknown>,
    answerEvents: readonly string[],
    timeoutMs?: number,
    id = this.generateRequestId(),
  ): Promise<TvAnswer | NoAnswer> {
    return this.sendAndWaitForAnswer(
      { request: name, ...fields, id, request_id: id },
      answerEvents,
      timeoutMs,
    )
  }

  /** Like `ask`, for a request that already has its ids. */
  async sendAndWaitForAnswer(
    request: ArtRequest,
    answerEvents: readonly string[],
    timeoutMs?: number,
  ): Promise<TvAnswer | NoAnswer> {
    this.sendArtRequest(request)
    return this.waitForAnswer(request.id, answerEvents, timeoutMs)
  }

  private sendArtRequest(request: ArtRequest): void {
    const socket = this.getOpenSocketOrThrow()
    this.context.sentRequests.add(request)
    // If sending fails, the socket closes. The caller notices this while it waits for the answer.
    socket.send(JSON.stringify(wrapArtRequest(request))).catch(() => {})
  }

  /**
   * Waits for the answer to a request that was sent before, and settles like `ask`. If the socket closes, this rejects,
   * because TVs don't repeat an answer on the next socket.
   */
  async waitForAnswer(
    requestId: string,
    answerEvents: readonly string[] = [],
    timeoutMs = this.context.limits.answer,
  ): Promise<TvAnswer | NoAnswer> {
    const socket = this.getOpenSocketOrThrow()
    return new Promise((resolve, reject) => {
      const end = () => {
        clearTimeout(timer)
        stopListening()
      }
      const receive = ({ answer }: ParsedMessage) => {
        if (!answer || !this.isAnswerTo(answer, requestId, answerEvents)) return
        end()
        if (answer.event === 'error') reject(new TvRefusalError(answer.error_code))
        else resolve(answer)
      }
      const stopListening = socket.listen(receive, () => {
        end()
        reject(notConnectedError())
      })
      const timer = setTimeout(() => {
        end()
        resolve(null)
      }, timeoutMs)
    })
  }

  private getOpenSocketOrThrow(): ArtSocket {
    const socket = this.context.socket()
    if (!socket?.isOpen) throw notConnectedError()
    return socket
  }

  private isAnswerTo(answer: TvAnswer, requestId: string, answerEvents: readonly string[]): boolean {
    if (requestIdOf(answer) === requestId) return true
    return (
      answerEvents.includes(eventNameOf(answer)) &&
      this.context.sentRequests.mayBeAnsweredBy(answer, requestId)
    )
  }
}
