import type { Answer } from './server'

/** "PUT /api/user-tvs", "/api/user-tvs" for every method, or "/api/*" for everything below. */
export type FaultRule = string

/** What a route does instead of answering properly. */
export interface Fault {
  delayMs?: number
  /** The request waits for this, whatever the clock says. */
  until?: Promise<unknown>
  /** No answer at all, or one that stops half-way; the connection stays open. */
  silent?: 'at once' | 'in the body'
  /** The connection breaks half-way through the body, or before the answer begins, as at a proxy's time limit. */
  breaks?: true | 'at once'
  status?: number
  /** An odd body in place of the right one. */
  body?: keyof typeof oddBodies | { json: unknown }
  /**
   * Whether the server did what it was asked all the same. Without a word, refusals and silence at once did
   * nothing, odd bodies did.
   */
  carriedOut?: boolean
  /** How many requests it meets; all of them without a number. */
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
