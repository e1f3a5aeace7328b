import { randomInt } from 'node:crypto'

export type UploadFileType = 'JPEG' | 'PNG' | 'GIF' | 'BMP'

const FILE_TYPES: Record<string, UploadFileType> = { png: 'PNG', gif: 'GIF', bmp: 'BMP' }

/** The TV's name for a picture format. "JPEG" for all other formats. */
export const uploadFileTypeForFormat = (format: string | null | undefined): UploadFileType =>
  FILE_TYPES[format?.toLowerCase() ?? ''] ?? 'JPEG'

/**
 * The request to upload a picture. The TV answers with the address of a side socket, which is an extra connection for
 * the picture.
 */
export function createSocketUploadCommand(
  artUuid: string,
  fileType: UploadFileType,
  fileSize: number,
  imageDate: string,
) {
  return {
    request: 'send_image',
    file_type: fileType,
    request_id: artUuid,
    id: artUuid,
    conn_info: { d2d_mode: 'socket', connection_id: randomInt(2 ** 32), id: artUuid },
    image_date: imageDate,
    matte_id: 'none',
    portrait_matte_id: 'none',
    file_size: fileSize,
  }
}

/** The upload request and the picture in one message, for old TVs that don't open an extra connection for it. */
export function createWsBinarySendImagePayload(
  artUuid: string,
  fileType: UploadFileType,
  imageData: Buffer,
): Buffer {
  const data = JSON.stringify({ request: 'send_image', file_type: fileType, matte_id: 'none', id: artUuid })
  const header = Buffer.from(
    JSON.stringify({ method: 'ms.channel.emit', params: { data, to: 'host', event: 'art_app_request' } }),
  )
  const length = Buffer.alloc(2)
  length.writeUInt16BE(header.length)
  return Buffer.concat([length, header, imageData])
}

/**
 * The header that is sent before a picture on its extra connection. TVs require a space after every colon and comma.
 */
export function sideSocketHeader(fileType: UploadFileType, fileLength: number, key: unknown): Buffer {
  const header = { num: 0, total: 1, fileLength, fileName: 'dummy', fileType, secKey: key, version: '0.0.1' }
  const text = Buffer.from(JSON.stringify(header).replace(/[:,]/g, '$& '), 'latin1')
  const length = Buffer.alloc(4)
  length.writeUInt32BE(text.length)
  return Buffer.concat([length, text])
}
