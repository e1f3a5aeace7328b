import {
  isObject,
  parseJsonObjectOrThrow,
  stringOrNull,
  parseIntOfFirstPresent,
  type JsonObject,
} from '../../../../shared/jsonObject'

/**
 * A thumbnail that a TV sends in one binary message. The message begins with the length of a JSON header, followed by
 * this header and the picture.
 */
export interface InlineThumbnail {
  transport: 'websocket-inline-binary'
  prefixSize: 2 | 4
  headerLength: number
  header: JsonObject
  innerData: JsonObject | null
  requestId: string | null
  /** The number of bytes after the header: the picture, and any bytes that follow it. */
  binaryLength: number
  imageBuffer: Buffer
  mimeType: ImageMimeType
}

export type ImageMimeType = 'image/jpeg' | 'image/png' | 'image/webp'

const LONGEST_HEADER = 8192

export function parseThumbnailMessage(message: Buffer): InlineThumbnail | null {
  return message.length < 8 ? null : (parseFrame(message, 2) ?? parseFrame(message, 4))
}

function parseFrame(message: Buffer, prefixSize: 2 | 4): InlineThumbnail | null {
  const headerLength = message.readUIntBE(0, prefixSize)
  const headerEnd = prefixSize + headerLength
  if (headerLength < 1 || headerLength > LONGEST_HEADER || headerEnd >= message.length) return null
  const header = readObject(message.toString('utf8', prefixSize, headerEnd))
  if (!header) return null
  const innerData = readObject(header.data)
  const rest = message.subarray(headerEnd)
  const declared = parseIntOfFirstPresent(
    innerData?.fileLength,
    innerData?.file_length,
    header.fileLength,
    header.file_length,
  )
  const imageBuffer = declared > 0 ? rest.subarray(0, declared) : rest
  return {
    transport: 'websocket-inline-binary',
    prefixSize,
    headerLength,
    header,
    innerData,
    requestId: stringOrNull(innerData?.request_id ?? innerData?.id ?? header.request_id ?? header.id),
    binaryLength: rest.length,
    imageBuffer,
    mimeType: detectImageMimeType(imageBuffer),
  }
}

function readObject(value: unknown): JsonObject | null {
  if (isObject(value)) return value
  try {
    return parseJsonObjectOrThrow(value)
  } catch {
    return null
  }
}

function detectImageMimeType(bytes: Buffer): ImageMimeType {
  if (bytes.toString('latin1', 0, 4) === '\x89PNG') return 'image/png'
  const isWebp = bytes.toString('latin1', 0, 4) === 'RIFF' && bytes.toString('latin1', 8, 12) === 'WEBP'
  return isWebp ? 'image/webp' : 'image/jpeg'
}
