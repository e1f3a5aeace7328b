import { createHash } from 'node:crypto'
import { open } from 'node:fs/promises'

/** The SHA-256 of a file as hexadecimal digits. */
export async function computeFileHash(filePath: string): Promise<string> {
  const hash = createHash('sha256')
  const file = await open(filePath)
  try {
    // One buffer is used for the whole file, because allocating a new buffer for each part takes longer than hashing.
    const part = Buffer.allocUnsafe(1 << 20)
    for (;;) {
      const { bytesRead } = await file.read(part, 0, part.length, null)
      if (bytesRead === 0) return hash.digest('hex')
      hash.update(part.subarray(0, bytesRead))
    }
  } finally {
    await file.close()
  }
}
