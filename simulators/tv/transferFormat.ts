import { randomBytes } from 'node:crypto'
import type { Socket } from 'node:net'
import type { ThumbnailFault } from './behaviour'

/** A picture that a client wants to send. */
export interface Upload {
  id: string | undefined
  fileType: string
  /** The picture's length in bytes, as the client has announced it. */
  size: number
  imageDate: string | null
}

/**
 * Receives a picture from a side socket, which is an extra connection for this picture. It carries four bytes with the
 * header's length, the header, and the file. Reports a problem unless the header is exactly the expected text. After
 * the header, `breaksOff` simulates a fault, and returns true if the picture is lost.
 */
export function handleUploadSocket(
  socket: Socket,
  upload: Upload,
  key: string,
  events: { breaksOff(): boolean; done(file: Buffer): void; problem(text: string): void },
) {
  const header = Buffer.from(headerText(upload, key))
  const start = Buffer.concat([encodeLength(header, 4), header])
  const size = start.length + upload.size
  const chunks: Buffer[] = []
  let received = 0
  let begun = false

  socket.on('data', (chunk: Buffer) => {
    chunks.push(chunk)
    received += chunk.length
    if (!begun && received > start.length) {
      begun = true
      const sent = Buffer.concat(chunks).subarray(0, start.length)
      if (!sent.equals(start)) {
        events.problem(`Expected ${start.toString('latin1')}, got ${sent.toString('latin1')}`)
        return void socket.destroy()
      }
      if (events.breaksOff()) return void socket.removeAllListeners('data')
    }
    if (received < size) return
    if (received > size) events.problem(`${received - size} bytes too many`)
    socket.removeAllListeners('data').resume()
    events.done(Buffer.concat(chunks).subarray(start.length, size))
  })
}

function headerText(upload: Upload, key: string) {
  return (
    `{"num": 0, "total": 1, "fileLength": ${upload.size}, "fileName": "dummy", ` +
    `"fileType": "${upload.fileType}", "secKey": "${key}", "version": "0.0.1"}`
  )
}

export function newUploadKey() {
  return randomBytes(16).toString('hex')
}

export async function sendThumbnail(socket: Socket, picture: Buffer, fault: ThumbnailFault | null) {
  const header = Buffer.from(JSON.stringify(fault === 'no length' ? {} : { fileLength: picture.length }))
  const bytes = Buffer.concat([encodeLength(header, 4), header, withThumbnailFault(picture, fault)])
  if (fault === 'byte by byte') {
    socket.setNoDelay(true)
    for (const byte of bytes.subarray(0, 200)) {
      socket.write(Buffer.from([byte]))
      await new Promise(setImmediate)
    }
    socket.end(bytes.subarray(200))
  } else socket.end(bytes)
}

function withThumbnailFault(picture: Buffer, fault: ThumbnailFault | null) {
  if (fault === 'too few bytes') return picture.subarray(0, picture.length >> 1)
  if (fault === 'too many bytes') return Buffer.concat([picture, Buffer.alloc(100)])
  return picture
}

/**
 * A thumbnail in a single frame of the art channel: the length of the header, the header and the picture. The header is
 * an event that contains `inner`. In the form "short", the length takes two bytes and `inner` is a JSON text. In the
 * form "long", the length takes four bytes and `inner` is an object.
 */
export function encodeThumbnailFrame(
  inner: { event: string; request_id: string | undefined },
  picture: Buffer,
  form: 'short' | 'long',
  fault: ThumbnailFault | null,
) {
  const message = { ...inner, ...(fault !== 'no length' && { fileLength: picture.length }) }
  const data = form === 'short' ? JSON.stringify(message) : message
  const header = Buffer.from(JSON.stringify({ event: 'd2d_service_message', data }))
  return Buffer.concat([
    encodeLength(header, form === 'short' ? 2 : 4),
    header,
    withThumbnailFault(picture, fault),
  ])
}

function encodeLength(header: Buffer, bytes: 2 | 4) {
  const length = Buffer.alloc(bytes)
  length.writeUIntBE(header.length, 0, bytes)
  return length
}

/**
 * Splits a frame that contains both a request and a file. Only the oldest TVs accept such frames. Returns null if the
 * frame has another form.
 */
export function parseUploadFrame(frame: Buffer): { message: string; file: Buffer } | null {
  if (frame.length < 2) return null
  const end = 2 + frame.readUInt16BE(0)
  return end < frame.length ? { message: frame.toString('utf8', 2, end), file: frame.subarray(end) } : null
}
