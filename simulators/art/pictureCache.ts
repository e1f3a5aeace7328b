import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { randomUUID } from 'node:crypto'

/** Increase this number when the code that paints changes, so that pictures from earlier runs are painted again. */
const CACHE_VERSION = 1

const inProgress = new Map<string, Promise<Buffer>>()

/** Paints a picture when it is first requested, and reads it from disk afterwards. */
export function readCachedOrPaint(fileName: string, paint: () => Promise<Buffer>): Promise<Buffer> {
  const folder = join(tmpdir(), `orvella-simulated-art-${CACHE_VERSION}`)
  const file = join(folder, fileName)
  const running = inProgress.get(file)
  if (running) return running
  const picture = readFile(file)
    .catch(async () => {
      const bytes = await paint()
      // If the picture can't be stored, the next request paints it again. The folder may belong to another user of this
      // computer, or a test may have deleted it.
      await mkdir(folder, { recursive: true })
        .then(() => writeToCache(file, bytes))
        .catch(() => {})
      return bytes
    })
    .finally(() => inProgress.delete(file))
  inProgress.set(file, picture)
  return picture
}

async function writeToCache(file: string, bytes: Buffer): Promise<void> {
  // Other processes read from this folder, so a picture must never be visible half-written.
  const part = `${file}.${randomUUID()}`
  await writeFile(part, bytes)
  await rename(part, file)
}
