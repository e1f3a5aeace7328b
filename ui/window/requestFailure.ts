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
 * Whether an answer is a web page. The account server never answers a request of Orvella with one, so the page is from
 * another server, for example a hotel's login page.
 */
export const isWebPage = (body: unknown): boolean => typeof body === 'string' && /^\s*</.test(body)
