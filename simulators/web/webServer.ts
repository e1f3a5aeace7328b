import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buildResponseWithFault, type Fault, type FaultRule } from './faults'

/** A request that a simulated server has received. */
export interface ReceivedRequest {
  method: string
  /** The path without the query. */
  path: string
  query: URLSearchParams
  headers: IncomingHttpHeaders
  body: Buffer
  /** The body parsed as JSON. Null if it isn't JSON. */
  json: unknown
  at: number
  /** The status of the answer. 0 as long as no answer has been sent. */
  status: number
}

export interface Answer {
  status?: number
  headers?: Record<string, string>
  /** Strings and bytes are sent unchanged, everything else as JSON. */
  body?: unknown
}

export interface WebServer {
  readonly port: number
  /** For example "http://127.0.0.1:41234". */
  readonly origin: string
  /** All requests since the start. */
  readonly requests: ReceivedRequest[]
  /**
   * Makes the server misbehave for the requests that the rule selects. The returned function ends the fault. If several
   * faults fit a request, only the newest applies.
   */
  fault(rule: FaultRule, fault: Fault): () => void
  clearFaults(): void
  close(): Promise<void>
}

/**
 * The header that servers send with pictures, so that web pages can read them. The account server sends it only with
 * pictures, because its other answers go to the host.
 */
export const readableByPages = { 'Access-Control-Allow-Origin': '*' }

/** The largest accepted request body, in bytes. It is larger than any picture or list that Orvella sends. */
const LARGEST_BODY = 64 * 1024 * 1024

/** Starts an HTTP server for a simulation. It records all requests, and tests can make it misbehave. */
export async function startWebServer(
  answer: (request: ReceivedRequest) => Answer | Promise<Answer>,
  port = 0,
): Promise<WebServer> {
  const requests: ReceivedRequest[] = []
  const faults: { rule: FaultRule; fault: Fault; left: number }[] = []

  const faultFor = (request: ReceivedRequest): Fault | null => {
    const found = faults.findLast(({ rule, left }) => left > 0 && matches(rule, request))
    if (!found) return null
    found.left -= 1
    return found.fault
  }

  const handle = async (message: IncomingMessage, response: ServerResponse) => {
    const request = await readRequest(message)
    requests.push(request)
    const fault = faultFor(request)
    if (fault?.delayMs) await new Promise((resolve) => setTimeout(resolve, fault.delayMs))
    await fault?.until
    const refuses = (fault?.status ?? 200) >= 400 || fault?.silent === 'at once'
    const reply = (fault?.carriedOut ?? !refuses) ? await answer(request) : {}
    if (fault?.silent === 'at once') return
    if (fault?.breaks === 'at once') return void message.socket.destroy()
    const { status, headers, bytes } = buildResponseWithFault(reply, fault)
    request.status = status
    response.writeHead(status, { ...headers, 'Content-Length': bytes.length })
    const half = bytes.subarray(0, Math.ceil(bytes.length / 2))
    if (fault?.breaks) response.write(half, () => response.destroy())
    else if (fault?.silent === 'in the body') response.write(half)
    else response.end(message.method === 'HEAD' ? undefined : bytes)
  }

  const server = createServer((message, response) => {
    handle(message, response).catch((error: unknown) => {
      if (response.headersSent) return response.destroy()
      response.writeHead(500, { 'Content-Type': 'text/plain' })
      response.end(`The simulated server failed: ${error instanceof Error ? error.stack : String(error)}`)
    })
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  const listening = (server.address() as AddressInfo).port
  return {
    port: listening,
    origin: `http://127.0.0.1:${listening}`,
    requests,
    fault(rule, fault) {
      const entry = { rule, fault, left: fault.times ?? Infinity }
      faults.push(entry)
      return () => void (entry.left = 0)
    },
    clearFaults: () => void faults.splice(0),
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        // Simulated faults can leave requests without an answer. The connections of these requests would keep the
        // server open.
        server.closeAllConnections()
      }),
  }
}

async function readRequest(message: IncomingMessage): Promise<ReceivedRequest> {
  const parts: Buffer[] = []
  let length = 0
  for await (const part of message as AsyncIterable<Buffer>) {
    length += part.length
    if (length > LARGEST_BODY) throw new Error('The request is too long')
    parts.push(part)
  }
  const body = Buffer.concat(parts)
  const url = new URL(message.url ?? '/', 'http://127.0.0.1')
  return {
    method: message.method ?? 'GET',
    path: url.pathname,
    query: url.searchParams,
    headers: message.headers,
    body,
    json: parseJson(body),
    at: Date.now(),
    status: 0,
  }
}

function parseJson(body: Buffer): unknown {
  try {
    return JSON.parse(body.toString('utf8')) as unknown
  } catch {
    return null
  }
}

function matches(rule: FaultRule, request: ReceivedRequest): boolean {
  const [method, path] = rule.includes(' ') ? rule.split(' ', 2) : ['', rule]
  if (method && method !== request.method) return false
  return path?.endsWith('*') ? request.path.startsWith(path.slice(0, -1)) : request.path === path
}
