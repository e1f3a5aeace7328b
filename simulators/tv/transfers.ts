import { randomBytes } from 'node:crypto'
import type { Socket } from 'node:net'
import type { ThumbnailFault, UploadFault } from './behaviour'

/** A picture that a client is about to send. */
export interface Upload {
  id: string | undefined
  fileType: string
  /** The length that the client announced; null when it announced none. */
  size: number | null
  imageDate: string | null
}

/**
 * Takes a picture from a side socket: four bytes of length, a header, the file. The header has to be exactly
 * the expected text. `done` gets the file, or null with a word about what was wrong.
 */
export function receivePicture(
  socket: Socket,
  upload: Upload,
  key: string,
  fault: UploadFault | null,
  done: (picture: Buffer | null, problem?: string) => void,
) {
  if (fault === 'never reads') return void socket.pause()
  const chunks: Buffer[] = []
  let received = 0
  let expected = upload.size ?? 0
  let header: string | null = null

  socket.on('data', (chunk: Buffer) => {
    chunks.push(chunk)
    received += chunk.length
    if (header === null) {
      const start = Buffer.concat(chunks)
      if (start.length < 4 || start.length < 4 + start.readUInt32BE(0)) return
      const end = 4 + start.readUInt32BE(0)
      header = start.toString('latin1', 4, end)
      expected = Number(/"fileLength": (\d+)/.exec(header)?.[1])
      chunks.splice(0, chunks.length, start.subarray(end))
      received = start.length - end
      if (header !== headerText(upload, key)) {
        socket.destroy()
        return done(null, `Wrong header: ${header}`)
      }
    }
    if (fault === 'stops half-way' && received > expected / 2) return void socket.destroy()
    if (received < expected) return
    socket.removeAllListeners('data').resume()
    done(Buffer.concat(chunks), received > expected ? 'More bytes than announced' : undefined)
  })
}

function headerText(upload: Upload, key: string) {
  return (
    `{"num": 0, "total": 1, "fileLength": ${upload.size}, "fileName": "dummy", ` +
    `"fileType": "${upload.fileType}", "secKey": "${key}", "version": "0.0.1"}`
  )
}

export function newKey() {
  return randomBytes(16).toString('hex')
}

/** Hands a thumbnail over a side socket, on which the client says nothing. */
export async function sendThumbnail(socket: Socket, picture: Buffer, fault: ThumbnailFault | null) {
  socket.on('data', () => undefined)
  const header = Buffer.from(JSON.stringify(fault === 'no length' ? {} : { fileLength: picture.length }))
  const bytes = Buffer.concat([lengthOf(header, 4), header, damaged(picture, fault)])
  if (fault === 'byte by byte') {
    socket.setNoDelay(true)
    for (const byte of bytes.subarray(0, 200)) {
      socket.write(Buffer.from([byte]))
      await new Promise(setImmediate)
    }
    socket.end(bytes.subarray(200))
  } else socket.end(bytes)
}

function damaged(picture: Buffer, fault: ThumbnailFault | null) {
  if (fault === 'too few bytes') return picture.subarray(0, picture.length >> 1)
  if (fault === 'too many bytes') return Buffer.concat([picture, Buffer.alloc(100)])
  return picture
}

/** A thumbnail as one frame of the art channel: the length of a header, the header, the picture. */
export function thumbnailFrame(
  id: string | undefined,
  event: string,
  picture: Buffer,
  fault: ThumbnailFault | null,
) {
  const inner = { event, request_id: id, ...(fault !== 'no length' && { fileLength: picture.length }) }
  const header = Buffer.from(JSON.stringify({ event: 'd2d_service_message', data: JSON.stringify(inner) }))
  return Buffer.concat([lengthOf(header, 2), header, damaged(picture, fault)])
}

function lengthOf(header: Buffer, bytes: 2 | 4) {
  const length = Buffer.alloc(bytes)
  length.writeUIntBE(header.length, 0, bytes)
  return length
}

/** A request and a file in one frame, as the oldest Frames take them; null when it is none. */
export function parseUploadFrame(frame: Buffer): { message: string; file: Buffer } | null {
  if (frame.length < 2) return null
  const end = 2 + frame.readUInt16BE(0)
  return end < frame.length ? { message: frame.toString('utf8', 2, end), file: frame.subarray(end) } : null
}
