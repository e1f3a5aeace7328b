import { createHash } from 'node:crypto'
import { open, type FileHandle } from 'node:fs/promises'
import type { DownloadProgress } from '../updater'
import type { UpdateFile } from './feed'

interface DownloadOptions {
  /** The download fails if the server sends nothing for this many milliseconds. */
  silentMs: number
  /** Called each time `percent` has increased. */
  onProgress(progress: DownloadProgress): void
}

/**
 * Downloads an update into the file `path`. Rejects unless its size and hash are those in the feed. If it
 * rejects, the caller must delete the file.
 */
export async function downloadUpdateToFile(
  file: UpdateFile,
  path: string,
  options: DownloadOptions,
): Promise<void> {
  const hash = createHash('sha512')
  const stop = new AbortController()
  const patience = setTimeout(() => stop.abort(), options.silentMs)
  let transferred = 0
  let percent = -1
  let target: FileHandle | null = null
  try {
    const answer = await fetch(file.url, { signal: stop.signal })
    if (!answer.ok || !answer.body) throw new Error(`Status ${answer.status}`)
    target = await open(path, 'w')
    for await (const chunk of answer.body) {
      patience.refresh()
      transferred += chunk.length
      if (transferred > file.size) break
      hash.update(chunk)
      await target.appendFile(chunk)
      const reached = Math.floor((transferred / file.size) * 100)
      if (reached > percent) options.onProgress({ percent: reached, transferred, total: file.size })
      percent = reached
    }
  } catch (cause) {
    const isDiskFull = (cause as NodeJS.ErrnoException).code === 'ENOSPC'
    const advice = isDiskFull ? 'Make room on the disk' : 'Check your connection'
    throw new Error(`The update couldn't be downloaded. ${advice} and try again.`, { cause })
  } finally {
    clearTimeout(patience)
    await target?.close()
  }
  if (transferred !== file.size || hash.digest('hex') !== file.sha512) {
    throw new Error('The downloaded update is not the one that was released, so it was deleted.')
  }
}
