import { createHash } from 'node:crypto'
import { open } from 'node:fs/promises'

/** The SHA-256 of a file as hexadecimal digits. */
export async function computeFileHash(filePath: string): Promise<string> {
  const hash = createHash('sha256')
  const file = await open(filePath)
  try {
    // One piece of memory for the whole file: new memory for each part costs more than the hash.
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
