import { createHash, randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { downloadUpdateToFile } from '../platform/updater/downloadUpdateToFile'
import { startWebServer } from '../simulators/web/webServer'
import { compareWithBaseline, type Comparison } from './compareWithBaseline'

const UPDATE_BYTES = 60_000_000

/** Downloading and verifying an update. Baseline: only fetching, hashing and writing the same data. */
export async function measureDownloadingUpdate(): Promise<Comparison> {
  const folder = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  const bytes = randomBytes(UPDATE_BYTES)
  const server = await startWebServer(() => ({ body: bytes }))
  const sha512 = createHash('sha512').update(bytes).digest('hex')
  const file = { url: `${server.origin}/update`, size: bytes.length, sha512 }
  const options = { silentMs: 60_000, onProgress: () => {} }
  try {
    return await compareWithBaseline(
      10,
      () => downloadUpdateToFile(file, join(folder, 'ours'), options),
      async () => {
        const baseline = await open(join(folder, 'baseline'), 'w')
        const hash = createHash('sha512')
        for await (const chunk of (await fetch(file.url)).body!) {
          hash.update(chunk)
          await baseline.write(chunk)
        }
        hash.digest('hex')
        await baseline.close()
      },
    )
  } finally {
    await server.close()
    rmSync(folder, { recursive: true })
  }
}
