import { isWebPage } from '../../shared/serverAnswers'

/**
 * The error of a failed request to the account server. Its `body` is that of the answer. The whole error is logged, so
 * it doesn't contain the request's own body and headers, which can contain passwords and tokens.
 */
export class RequestFailure extends Error {
  constructor(
    message: string,
    readonly method: string,
    readonly path: string,
    /** Null if there was no answer. */
    readonly status: number | null = null,
    readonly body: unknown = null,
    /** True if the request has exceeded its time limit. */
    readonly isTimeout = false,
  ) {
    super(message)
    this.name = 'RequestFailure'
  }
}

/** A text from the server's answer to a failed request, such as its error message. */
export function serverErrorText(
  failure: unknown,
  field: 'error' | 'message' | 'code' | 'field' = 'error',
): string | null {
  const body = failure instanceof RequestFailure ? failure.body : null
  const text: unknown = typeof body === 'object' && body !== null ? Reflect.get(body, field) : null
  return typeof text === 'string' && text ? text : null
}

/**
 * Whether the account server has answered that an object doesn't exist. A web page with this status doesn't count: it
 * comes from somewhere else, such as the sign-in page of a hotel's network.
 */
export const isNotFound = (error: unknown): boolean =>
  error instanceof RequestFailure && error.status === 404 && !isWebPage(error.body)
