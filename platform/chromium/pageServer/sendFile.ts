import { open } from 'node:fs/promises'
import type { FileHandle } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { Shrink } from '../../desktop'

const TYPES: Record<string, string> = {
  '.avif': 'image/avif',
  '.bmp': 'image/bmp',
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.heic': 'image/heic',
  '.heif': 'image/heif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jfif': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.tif': 'image/tiff',
  '.tiff': 'image/tiff',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

export const contentTypeOf = (path: string): string =>
  TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream'

/**
 * Sends a file, or the part of it that the browser asks for. If the browser has cached the file, and its size and date
 * are still the same, no content is sent. If `shrink` returns a small copy, this is sent instead, and cached in the
 * same way. Rejects before anything is sent if the file can't be read.
 */
export async function sendFile(
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
  headers: Record<string, string> = {},
  shrink?: Shrink,
): Promise<void> {
  const file = await open(path)
  try {
    const { size, mtimeMs, isFile } = await readFileStats(file)
    if (!isFile) throw Object.assign(new Error(`${path} is no file`), { code: 'EISDIR' })
    const validator = `"${size.toString(36)}-${Math.round(mtimeMs * 1000).toString(36)}"`
    const common = {
      'accept-ranges': 'bytes',
      'cache-control': 'no-cache',
      'content-type': contentTypeOf(path),
      'x-content-type-options': 'nosniff',
      etag: validator,
      ...headers,
    }
    if (request.headers['if-none-match'] === validator) {
      response.writeHead(304, common).end()
      return
    }
    const copy = await shrink?.(() => !response.destroyed)
    if (response.destroyed) return
    if (copy) {
      const { type, bytes } = copy
      response.writeHead(200, { ...common, 'content-type': type, 'content-length': bytes.length }).end(bytes)
      return
    }

    const range = readRange(request.headers.range, size)
    if (range === 'outside') {
      response.writeHead(416, { ...common, 'content-range': `bytes */${size}` }).end()
      return
    }
    const { start, end } = range ?? { start: 0, end: size - 1 }
    response.writeHead(range ? 206 : 200, {
      ...common,
      'content-length': end - start + 1,
      ...(range && { 'content-range': `bytes ${start}-${end}/${size}` }),
    })
    if (request.method === 'HEAD' || size === 0) {
      response.end()
      return
    }
    const content = file.createReadStream({ start, end, autoClose: false, highWaterMark: 512 * 1024 })
    await pipeline(content, response).catch((error: NodeJS.ErrnoException) => {
      // If the page has closed the connection early, it no longer needs the file. After any other error, the connection
      // is closed, because the rest of the file can't be sent.
      if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE') response.destroy()
    })
  } finally {
    await file.close()
  }
}

async function readFileStats(file: FileHandle) {
  const stats = await file.stat()
  return { size: stats.size, mtimeMs: stats.mtimeMs, isFile: stats.isFile() }
}

/**
 * Reads a `Range` header with one range. Returns null for all other headers: the caller then sends the whole file,
 * which HTTP always allows.
 */
function readRange(
  header: string | undefined,
  size: number,
): { start: number; end: number } | 'outside' | null {
  const match = /^bytes=(\d*)-(\d*)$/.exec(header ?? '')
  if (!match || (!match[1] && !match[2])) return null
  const start = match[1] ? Number(match[1]) : Math.max(0, size - Number(match[2]))
  const end = match[1] && match[2] ? Math.min(Number(match[2]), size - 1) : size - 1
  return start >= size || start > end ? 'outside' : { start, end }
}
