import { isObject, stringOrNull } from '../jsonObject'
import { messageOf } from '../messageOf'

/**
 * The format of messages between page and host. A message that JSON can express is sent as JSON text. Any other message
 * is sent as a binary frame: four bytes with the length of the head, the head as JSON, and then all binary values. The
 * head describes where in the message these values belong, and which list items are `undefined`.
 */

export type Frame = string | Uint8Array

type Failure = ['failure', id: number, text: string, code?: string]

export type Message =
  | ['ask', id: number, name: string, args: unknown[]]
  | ['tell', name: string, args: unknown[]]
  | ['answer', id: number, value?: unknown]
  | Failure
  | ['push', name: string, payload: unknown[]]

type Path = (string | number)[]

interface Head {
  message: unknown
  /** The paths of list items that are `undefined`. JSON would turn them into null. */
  gaps: Path[]
  bytes: { path: Path; length: number }[]
}

export function encodeMessage(message: Message): Frame {
  if (fitsJson(message)) return JSON.stringify(message)

  const parts: Uint8Array[] = []
  const head: Head = { message: null, gaps: [], bytes: [] }
  head.message = copyAndExtractBytes(message, [], head, parts)
  const text = new TextEncoder().encode(JSON.stringify(head))
  const frame = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 4 + text.length))
  new DataView(frame.buffer).setUint32(0, text.length)
  frame.set(text, 4)
  let offset = 4 + text.length
  for (const part of parts) {
    frame.set(part, offset)
    offset += part.length
  }
  return frame
}

export function decodeFrame(frame: Frame): Message {
  if (typeof frame === 'string') return JSON.parse(frame) as Message
  const start = 4 + new DataView(frame.buffer, frame.byteOffset).getUint32(0)
  const head = JSON.parse(new TextDecoder().decode(frame.subarray(4, start))) as Head
  for (const path of head.gaps) setAtPath(head.message, path, undefined)
  let offset = frame.byteOffset + start
  for (const { path, length } of head.bytes) {
    setAtPath(head.message, path, new Uint8Array(frame.buffer, offset, length))
    offset += length
  }
  return head.message as Message
}

function fitsJson(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return true
  if (value instanceof Uint8Array) return false
  if (Array.isArray(value)) return value.every((item) => item !== undefined && fitsJson(item))
  for (const key in value) if (!fitsJson((value as Record<string, unknown>)[key])) return false
  return true
}

/**
 * Copies a value. Replaces its binary values by null and adds them to `parts`. Records their paths in `head`, and also
 * those of `undefined` items.
 */
function copyAndExtractBytes(value: unknown, path: Path, head: Head, parts: Uint8Array[]): unknown {
  if (typeof value !== 'object' || value === null || value instanceof Date) return value
  if (value instanceof Uint8Array) {
    parts.push(value)
    head.bytes.push({ path, length: value.length })
    return null
  }
  if (Array.isArray(value)) {
    return Array.from(value, (item: unknown, index) => {
      if (item === undefined) head.gaps.push([...path, index])
      return copyAndExtractBytes(item, [...path, index], head, parts)
    })
  }
  return Object.fromEntries(
    Object.entries(value).map(([key, member]) => [
      key,
      copyAndExtractBytes(member, [...path, key], head, parts),
    ]),
  )
}

/**
 * Sets the value at a path. The sender of a frame chooses its paths, so a path must only lead through an object's own
 * fields, never to a prototype.
 */
function setAtPath(root: unknown, path: Path, value: unknown): void {
  let place = root
  for (const [depth, key] of path.entries()) {
    if (typeof place !== 'object' || place === null || !Object.hasOwn(place, key)) {
      throw new Error('A frame names a place that it does not have')
    }
    if (depth === path.length - 1) (place as Record<string | number, unknown>)[key] = value
    else place = (place as Record<string | number, unknown>)[key]
  }
}

/** The answer to a failed request: the error's message after the request's name, and the error's code if it has one. */
export function createFailureAnswer(requestId: number, requestName: string, error: unknown): Failure {
  const code = isObject(error) && stringOrNull(error.code)
  const text = errorMessageWithRequestName(requestName, error)
  return code ? ['failure', requestId, text, code] : ['failure', requestId, text]
}

/** The error with which the page's request rejects. */
export const errorFromFailure = ([, , text, code]: Failure): Error =>
  Object.assign(new Error(text), code !== undefined && { code })

/**
 * Adds a prefix with the request's name to an error's message. The page removes the prefix before it shows the message.
 */
export function errorMessageWithRequestName(requestName: string, error: unknown): string {
  const message = messageOf(error)
  return `Error invoking remote method '${requestName}': Error: ${message}`
}
