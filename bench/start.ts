import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { readConfiguration } from '../host/configuration'
import { AtomicStorageService } from '../host/storage/atomicStorageService'
import { createPieceRecords } from './store'
import { medianRound, assertDisplay } from './compareWithBaseline'
import type { Comparison } from './compareWithBaseline'

const STARTS = 5

/**
 * Starting Orvella when its store contains the records of thousands of pieces. Baseline: starting Orvella with an empty
 * store.
 */
export const measureStartWithLargeStore = (): Promise<Comparison> =>
  compareStartWithEmptyStore((store) => store.atomicWrite('tvArtworkTracking', createPieceRecords()))

/**
 * The time from the command that starts Orvella to the first window, with the store that `fill` has filled. Baseline:
 * the same with an empty store. Needs a display.
 */
export async function compareStartWithEmptyStore(
  fill: (store: AtomicStorageService) => Promise<unknown>,
): Promise<Comparison> {
  assertDisplay()
  const folder = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  try {
    const store = new AtomicStorageService({
      folder: join(folder, 'large'),
      key: readConfiguration().storeKey,
    })
    store.openForWriting()
    await fill(store)

    const rounds: Comparison[] = []
    for (let i = 0; i < STARTS; i++) {
      rounds.push({
        ours: await measureStartToFirstWindow(join(folder, 'large')),
        baseline: await measureStartToFirstWindow(join(folder, 'empty')),
      })
    }
    return medianRound(rounds)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

async function measureStartToFirstWindow(data: string): Promise<number> {
  const port = await freePort()
  const start = performance.now()
  const program = fileURLToPath(new URL('orvella.js', import.meta.url))
  const host = spawn(process.execPath, [program], {
    env: { ...process.env, ORVELLA_DATA: data, ORVELLA_HOME: data, ORVELLA_DEVTOOLS_PORT: String(port) },
    stdio: 'ignore',
  })
  const ended = new Promise((resolve) => host.once('exit', resolve))
  while (!(await hasWindow(port))) {
    if (host.exitCode !== null) throw new Error('Orvella opened no window.')
    await setTimeout(5)
  }
  const ms = performance.now() - start
  host.kill()
  await ended
  return ms
}

const hasWindow = (port: number): Promise<boolean> =>
  fetch(`http://127.0.0.1:${port}/json/list`).then(
    async (answer) => (await answer.text()).includes('?window='),
    () => false,
  )

export async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  return port
}
