import type { Answer } from './server'

/**
 * Selects requests: "PUT /api/user-tvs" for one method, "/api/user-tvs" for all methods, or "/api/*" for all paths that
 * start with "/api/".
 */
export type FaultRule = string

/** How a route misbehaves. */
export interface Fault {
  delayMs?: number
  /** Delays the answer until this promise has settled. */
  until?: Promise<unknown>
  /** "at once" sends no answer at all, "in the body" only half of the body. The connection stays open. */
  silent?: 'at once' | 'in the body'
  /**
   * Cuts the connection after half of the body or, with "at once", before the answer, like a proxy that has timed out.
   */
  breaks?: true | 'at once'
  status?: number
  /** Replaces the body by an unexpected one. */
  body?: keyof typeof oddBodies | { json: unknown }
  /**
   * Whether the server still carries out the request. By default it does, unless it answers with an error status or is
   * silent at once.
   */
  carriedOut?: boolean
  /** How many requests the fault affects. Without a number, it affects all. */
  times?: number
}

type Spoil = (right: Buffer) => { type: string; bytes: Buffer }

const oddBodies = {
  empty: () => ({ type: 'text/plain', bytes: Buffer.alloc(0) }),
  html: () => ({ type: 'text/html', bytes: Buffer.from('<!doctype html><title>Be right back</title>') }),
  'cut off': (right) => ({
    type: 'application/json',
    bytes: right.subarray(0, Math.floor(right.length * 0.6)),
  }),
  ok: () => ({ type: 'application/json', bytes: Buffer.from('{"ok":true}') }),
} satisfies Record<string, Spoil>

export function spoiled(
  answer: Answer,
  fault: Fault | null,
): { status: number; headers: Record<string, string>; bytes: Buffer } {
  const right = encode(answer.body)
  const status = fault?.status ?? answer.status ?? 200
  if (fault?.body === undefined) {
    const refused = fault?.status !== undefined && fault.status >= 400
    const bytes = refused ? Buffer.alloc(0) : right.bytes
    return { status, headers: { 'Content-Type': right.type, ...answer.headers }, bytes }
  }
  const odd =
    typeof fault.body === 'object' ? encode(fault.body.json) : (oddBodies[fault.body] as Spoil)(right.bytes)
  return { status, headers: { ...answer.headers, 'Content-Type': odd.type }, bytes: odd.bytes }
}

function encode(body: unknown): { type: string; bytes: Buffer } {
  if (Buffer.isBuffer(body)) return { type: 'application/octet-stream', bytes: body }
  if (typeof body === 'string') return { type: 'text/html; charset=utf-8', bytes: Buffer.from(body) }
  if (body === undefined) return { type: 'text/plain', bytes: Buffer.alloc(0) }
  return { type: 'application/json', bytes: Buffer.from(JSON.stringify(body)) }
}
