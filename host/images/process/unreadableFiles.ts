import { stat } from 'node:fs/promises'
import { computeFileHash } from '../../storage/fileHash'

/** After this time, a file is tried again, because a lack of memory may have been the cause. */
const REMEMBERED_MS = 60 * 60 * 1000

/**
 * Remembers files that crashed the decoder or took too long. The window needs several versions of a photo, and each
 * would decode the file again. Recognises copies of a file, too.
 */
export class UnreadableFiles {
  private found: { size: number; hash: string; at: number }[] = []

  async rememberForAnHour(path: string): Promise<void> {
    const [{ size }, hash] = await Promise.all([stat(path), computeFileHash(path)])
    this.found.push({ size, hash, at: Date.now() })
  }

  async includesSameBytesAs(path: string): Promise<boolean> {
    this.found = this.found.filter(({ at }) => Date.now() - at < REMEMBERED_MS)
    if (this.found.length === 0) return false
    const { size } = await stat(path)
    const sameSize = this.found.filter((one) => one.size === size)
    if (sameSize.length === 0) return false
    const hash = await computeFileHash(path)
    return sameSize.some((one) => one.hash === hash)
  }
}
