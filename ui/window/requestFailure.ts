/**
 * A request that the account server refused or never answered. It is logged whole, so it holds neither headers
 * nor what was sent: passwords and tokens would go with them.
 */
export class RequestFailure extends Error {
  constructor(
    message: string,
    readonly method: string,
    readonly path: string,
    /** Null when no answer came. */
    readonly status: number | null = null,
    readonly body: unknown = null,
    /** The request took longer than it may. */
    readonly isTimeout = false,
  ) {
    super(message)
    this.name = 'RequestFailure'
  }
}

/** What the server itself says of a failure, if anything. */
export function serverText(
  failure: unknown,
  field: 'error' | 'message' | 'code' | 'field' = 'error',
): string | null {
  const body = failure instanceof RequestFailure ? failure.body : null
  const text: unknown = typeof body === 'object' && body !== null ? Reflect.get(body, field) : null
  return typeof text === 'string' && text ? text : null
}

/** Whoever answers with a page isn't the account server: a hotel's network does until somebody has signed in there. */
export const isWebPage = (body: unknown): boolean => typeof body === 'string' && /^\s*</.test(body)
