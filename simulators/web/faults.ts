import type { Answer } from './webServer'

/**
 * Selects requests: "PUT /api/user-tvs" for one method, "/api/user-tvs" for all methods, or "/api/*" for all paths that
 * start with "/api/".
 */
export type FaultRule = string

/** How a simulated server misbehaves when it answers a request. */
export interface Fault {
  delayMs?: number
  /** Delays the answer until this promise has settled. */
  until?: Promise<unknown>
  /**
   * "at once": the server never answers. "in the body": it sends only half of the body. In both cases, the connection
   * stays open.
   */
  silent?: 'at once' | 'in the body'
  /**
   * Cuts the connection. With `true`, the client first gets half of the body. With "at once", it gets nothing.
   */
  breaks?: true | 'at once'
  status?: number
  /** The server sends this body instead of the right one. */
  body?: keyof typeof wrongBodies | { json: unknown }
  /**
   * Whether the server still carries out the request. By default, it doesn't if the fault is an error status or
   * `silent: 'at once'`. With all other faults, it does.
   */
  carriedOut?: boolean
  /** How many requests the fault affects. By default, all. */
  times?: number
}

type BodyFault = (right: Buffer) => { type: string; bytes: Buffer }

const wrongBodies = {
  empty: () => ({ type: 'text/plain', bytes: Buffer.alloc(0) }),
  html: () => ({ type: 'text/html', bytes: Buffer.from('<!doctype html><title>Be right back</title>') }),
  'cut off': (right) => ({
    type: 'application/json',
    bytes: right.subarray(0, Math.floor(right.length * 0.6)),
  }),
  ok: () => ({ type: 'application/json', bytes: Buffer.from('{"ok":true}') }),
} satisfies Record<string, BodyFault>

/** The status, headers and body that the server sends for an answer, after the fault has changed them. */
export function buildResponseWithFault(
  answer: Answer,
  fault: Fault | null,
): { status: number; headers: Record<string, string>; bytes: Buffer } {
  const right = encodeBody(answer.body)
  const status = fault?.status ?? answer.status ?? 200
  if (fault?.body === undefined) {
    const refused = fault?.status !== undefined && fault.status >= 400
    const bytes = refused ? Buffer.alloc(0) : right.bytes
    return { status, headers: { 'Content-Type': right.type, ...answer.headers }, bytes }
  }
  const odd =
    typeof fault.body === 'object'
      ? encodeBody(fault.body.json)
      : (wrongBodies[fault.body] as BodyFault)(right.bytes)
  return { status, headers: { ...answer.headers, 'Content-Type': odd.type }, bytes: odd.bytes }
}

function encodeBody(body: unknown): { type: string; bytes: Buffer } {
  if (Buffer.isBuffer(body)) return { type: 'application/octet-stream', bytes: body }
  if (typeof body === 'string') return { type: 'text/html; charset=utf-8', bytes: Buffer.from(body) }
  if (body === undefined) return { type: 'text/plain', bytes: Buffer.alloc(0) }
  return { type: 'application/json', bytes: Buffer.from(JSON.stringify(body)) }
}
