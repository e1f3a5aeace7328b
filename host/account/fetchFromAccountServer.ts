export interface AccountRequest {
  method: string
  /** The `Authorization` header. An empty text sends none. */
  authorization: string
  body?: unknown
}

export interface AccountAnswer {
  ok: boolean
  status: number
  statusText: string
  text: string
  /** Null if the text isn't JSON. */
  json: unknown
}

/** Sends a request to the account server and reads its whole answer. The time limit includes the reading. */
export async function fetchFromAccountServer(
  url: string,
  { method, authorization, body }: AccountRequest,
  timeoutMs: number,
): Promise<AccountAnswer> {
  const signal = AbortSignal.timeout(timeoutMs)
  try {
    const response = await fetch(url, {
      method,
      headers: { 'Content-Type': 'application/json', ...(authorization && { Authorization: authorization }) },
      body: body === undefined ? undefined : JSON.stringify(body),
      signal,
    })
    const { ok, status, statusText } = response
    const text = await response.text()
    return { ok, status, statusText, text, json: parseJsonOrNull(text) }
  } catch (error) {
    if (signal.aborted) throw new Error("The account server didn't answer in time.")
    throw error
  }
}

function parseJsonOrNull(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/**
 * The Authorization header for a token. Throws for characters that a header can't contain, because the error of
 * `fetch` would quote the token.
 */
export function bearerHeaderValue(token: string): string {
  if (!/^[\x21-\x7e]+$/.test(token)) throw new Error('The access token cannot be sent')
  return `Bearer ${token}`
}
