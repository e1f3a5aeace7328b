/*
 * Fetches an update file and writes it to disk chunk by chunk, while counting and hashing what
 * passes through. The counter and the hash are compared with the feed's values only after the
 * stream has ended.
 */
import { createHash } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import type { DownloadProgress } from '../updater'
import type { UpdateFile } from './feed'

interface DownloadOptions {
  /** How long the server may send nothing. */
  silentMs: number
  /** At most once for each percent. */
  onProgress(progress: DownloadProgress): void
}

/** Streams a file to disk. It is whole, and what the feed has promised, or this fails. */
export async function download(file: UpdateFile, path: string, options: DownloadOptions): Promise<void> {
  const hash = createHash('sha512')
  const stop = new AbortController()
  // Starts before the request, so it also limits the wait for the answer. Each chunk restarts it.
  const patience = setTimeout(() => stop.abort(), options.silentMs)
  let transferred = 0
  // Below 0, so that the first chunk is reported even if it is less than one percent: 5 of 1000
  // bytes give 0.
  let percent = -1

  async function* watch(chunks: AsyncIterable<Uint8Array>) {
    for await (const chunk of chunks) {
      patience.refresh()
      hash.update(chunk)
      transferred += chunk.length
      // Stops a file that is too long from filling the disk. `transferred` stays above the size,
      // so the check below fails.
      if (transferred > file.size) return
      const reached = Math.floor((transferred / file.size) * 100)
      if (reached > percent) options.onProgress({ percent: reached, transferred, total: file.size })
      percent = reached
      yield chunk
    }
  }

  try {
    const answer = await fetch(file.url, { signal: stop.signal })
    if (!answer.ok || !answer.body) throw new Error(`Status ${answer.status}`)
    await pipeline(answer.body, watch, createWriteStream(path))
  } catch (cause) {
    throw new Error("The update couldn't be downloaded. Check your connection and try again.", { cause })
  } finally {
    clearTimeout(patience)
  }
  if (transferred !== file.size || hash.digest('hex') !== file.sha512) {
    throw new Error('The downloaded update is not the one that was released, so it was deleted.')
  }
}
