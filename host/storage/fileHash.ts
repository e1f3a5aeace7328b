import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'

/** The SHA-256 of a file as hexadecimal digits. */
export async function computeFileHash(filePath: string): Promise<string> {
  const hash = createHash('sha256')
  // Most pictures come in one piece: each further one is another wait for the disk.
  await pipeline(createReadStream(filePath, { highWaterMark: 1 << 22 }), hash)
  return hash.digest('hex')
}
