import { messageOf } from '../../../../shared/messageOf'
import { parseJsonObjectOrThrow, parseIntOfFirstPresent } from '../../../../shared/jsonObject'

const LENGTH_BYTES = 4
/**
 * The largest accepted picture in bytes. Thumbnails are far smaller. The limit prevents a faulty device from filling
 * the memory.
 */
const MOST_BYTES = 32 * 1024 * 1024

/**
 * Reads a thumbnail that a TV sends over an extra connection. The TV sends the length of a JSON header, the header, and
 * the picture.
 */
export class SideSocketThumbnail {
  private readonly chunks: Buffer[] = []
  private received = 0
  private headerEnd: number | null = null
  private fileLength: number | null = null

  /**
   * Adds received bytes. Returns the picture once it is complete, and null before. Bytes after the picture are ignored.
   * Throws if the header is invalid or the picture is too large.
   */
  add(chunk: Buffer): Buffer | null {
    this.chunks.push(chunk)
    this.received += chunk.length
    if (this.received > MOST_BYTES) throw new Error("The TV's thumbnail is too large")
    if (this.headerEnd === null && this.received >= LENGTH_BYTES) {
      this.headerEnd = LENGTH_BYTES + this.join().readUInt32BE(0)
    }
    if (this.headerEnd === null || this.received < this.headerEnd) return null
    this.fileLength ??= readFileLength(this.join().subarray(LENGTH_BYTES, this.headerEnd))
    const end = this.headerEnd + this.fileLength
    return this.fileLength > 0 && this.received >= end ? this.join().subarray(this.headerEnd, end) : null
  }

  private join(): Buffer {
    return this.chunks.length === 1 ? this.chunks[0]! : Buffer.concat(this.chunks)
  }
}

function readFileLength(header: Buffer): number {
  try {
    const { fileLength, file_length } = parseJsonObjectOrThrow(header)
    return parseIntOfFirstPresent(fileLength, file_length) || 0
  } catch (error) {
    throw new Error(`Invalid header JSON: ${messageOf(error)}`)
  }
}
