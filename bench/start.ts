import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import { readConfiguration } from '../host/configuration'
import type { AtomicStorageService } from '../host/storage/atomicStorageService'
import { findBrowser } from '../platform/chromium/browser/findBrowser'
import { createPieceRecords } from './store'
import { medianRound, assertDisplay } from './compareWithBaseline'
import type { Comparison } from './compareWithBaseline'
import { openStore } from './openStore'

const STARTS = 5

/**
 * Starting Orvella when its store contains the records of thousands of pieces. Baseline: starting Orvella with an empty
 * store. Needs a display.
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
    await fill(openStore(join(folder, 'large'), readConfiguration().storeKey))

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

/**
 * The time from `script/run` to the first painted frame of the window, when the packages are installed and everything
 * is built. Baseline: the time until the same browser has painted an empty window, plus half a second. Needs a display.
 */
export async function measureCommandToFirstPaint(): Promise<Comparison> {
  assertDisplay()
  const folder = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  const browser = findBrowser()!
  const flags = ['--no-first-run', ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [])]
  const rounds: Comparison[] = []
  try {
    // The first start of Orvella and of the empty window doesn't count, because it creates a browser profile.
    for (let i = -1; i < STARTS; i++) {
      const port = await freePort()
      const env = { ORVELLA_SIMULATED: join(folder, 'ours'), ORVELLA_DEVTOOLS_PORT: String(port) }
      const run = await measureStartToFirstPaint(port, '?window=', 'script/run', [], env)
      const bare = await measureStartToFirstPaint(port, 'data:', browser, [
        ...flags,
        `--user-data-dir=${join(folder, 'baseline')}`,
        `--remote-debugging-port=${port}`,
        '--app=data:text/html,<title>Empty</title><h1>Empty</h1>',
      ])
      if (i >= 0) rounds.push({ ours: run, baseline: bare + 500 })
    }
    return medianRound(rounds)
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function measureStartToFirstPaint(
  port: number,
  address: string,
  program: string,
  args: string[],
  env: NodeJS.ProcessEnv = {},
): Promise<number> {
  const start = Date.now()
  const child = spawn(program, args, { env: { ...process.env, ...env }, stdio: 'ignore' })
  const ended = once(child, 'exit')
  while (!(await listPageAddresses(port)).some((url) => url.includes(address) && !url.includes('/enter/'))) {
    if (child.exitCode !== null) throw new Error('No window opened.')
    await sleep(20)
  }
  // Waits until everything has loaded. The browser has recorded when it painted the first frame, so this wait isn't
  // part of the result.
  await sleep(1500)
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const page = browser.contexts()[0]!.pages()[0]!
  const painted = await firstPaintTimestamp(page)
  child.kill()
  await ended
  return painted - start
}

export const firstPaintTimestamp = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    for (;;) {
      const [paint] = performance.getEntriesByName('first-contentful-paint')
      if (paint) return performance.timeOrigin + paint.startTime
      await new Promise((resolve) => setTimeout(resolve, 10))
    }
  })

const listPageAddresses = (port: number): Promise<string[]> =>
  fetch(`http://127.0.0.1:${port}/json/list`).then(
    async (answer) => ((await answer.json()) as { url: string }[]).map(({ url }) => url),
    () => [],
  )

async function measureStartToFirstWindow(data: string): Promise<number> {
  const port = await freePort()
  const start = performance.now()
  const program = fileURLToPath(new URL('orvella.js', import.meta.url))
  const host = spawn(process.execPath, [program], {
    env: { ...process.env, ORVELLA_DATA: data, ORVELLA_HOME: data, ORVELLA_DEVTOOLS_PORT: String(port) },
    stdio: 'ignore',
  })
  const ended = new Promise((resolve) => host.once('exit', resolve))
  while (!(await listPageAddresses(port)).some((url) => url.includes('?window='))) {
    if (host.exitCode !== null) throw new Error('Orvella opened no window.')
    await sleep(5)
  }
  const ms = performance.now() - start
  host.kill()
  await ended
  return ms
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  return port
}
