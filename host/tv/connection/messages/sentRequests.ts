import type { TvAnswer } from '../../../../shared/bridge/tv'
import { requestIdOf } from './tvMessage'

export interface ArtRequest {
  request: string
  id: string
  request_id: string
  [field: string]: unknown
}

/**
 * Requests whose answer depends on their fields. For example, the list of one category is no answer to a request for
 * another category.
 */
const PARTICULAR_REQUESTS = new Set([
  'get_content_list',
  'get_matte_list',
  'select_image',
  'delete_image_list',
  'change_matte',
  'set_photo_filter',
])

const REMEMBERED_MS = 300_000

/**
 * The requests that this computer has sent to any TV in the last five minutes. TVs send each answer to all clients, and
 * some answers don't say which request they belong to. With this list, Orvella can ignore answers to other requests.
 */
export class SentRequests {
  private readonly sent = new Map<string, { name: string; question: string; at: number }>()

  add(request: ArtRequest): void {
    const now = Date.now()
    for (const [id, { at }] of this.sent) {
      if (now - at < REMEMBERED_MS) break
      this.sent.delete(id)
    }
    const question = JSON.stringify({ ...request, id: undefined, request_id: undefined })
    this.sent.set(request.id, { name: request.request, question, at: now })
  }

  has(requestId: string | null): boolean {
    return this.sent.has(requestId ?? '')
  }

  /** Whether an answer that has another id, or none, may still be the answer to the request `requestId`. */
  mayBeAnsweredBy(answerWithExpectedEvent: TvAnswer, requestId: string): boolean {
    const other = this.sent.get(requestIdOf(answerWithExpectedEvent) ?? '')
    const asked = this.sent.get(requestId)
    return !other || !asked || !PARTICULAR_REQUESTS.has(asked.name) || other.question === asked.question
  }
}
