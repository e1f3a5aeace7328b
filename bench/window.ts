import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createReadStream, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { spawn } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import type { Page } from 'playwright-core'
import { WebSocketServer } from 'ws'
import { findBrowser } from '../platform/chromium/browser/findBrowser'
import { openOrvella } from '../script/openOrvella'
import type { HostBridge } from '../shared/bridge'
import { compareWithBaseline, medianRound, assertDisplay } from './compareWithBaseline'
import type { Comparison } from './compareWithBaseline'
import { freePort } from './start'

declare const hostBridge: HostBridge

const REQUESTS = 300
const PICTURE_BYTES = 5_000_000
const STARTS = 3

/**
 * Sending requests from the window to the host, and receiving the answers. Baseline: sending texts to a plain web
 * socket, which sends them back.
 */
export function measureRequestToHost(): Promise<Comparison> {
  return withBarePage(async (ours, bare) =>
    compareWithBaseline(
      15,
      () =>
        ours.evaluate(async (count) => {
          for (let i = 0; i < count; i++) await hostBridge.tvConnection.getStatus().catch(() => {})
        }, REQUESTS),
      () =>
        bare.evaluate(async (count) => {
          const socket = new WebSocket(`ws://${location.host}`)
          await new Promise((resolve) => (socket.onopen = resolve))
          for (let i = 0; i < count; i++) {
            socket.send('{"id":1,"name":"tvConnection.getStatus","args":[]}')
            await new Promise((resolve) => (socket.onmessage = resolve))
          }
          socket.close()
        }, REQUESTS),
    ),
  )
}

/** Loading a picture of 5 MB from disk into the page. Baseline: a server that does nothing but send files. */
export function measureLoadingPicture(): Promise<Comparison> {
  return withBarePage(async (ours, bare, picture) => {
    const load = (address: string) => async () => {
      for (let i = 0; i < 3; i++) {
        const { byteLength } = await (await fetch(address, { cache: 'no-store' })).arrayBuffer()
        if (byteLength !== 5_000_000) throw new Error('The picture came in pieces')
      }
    }
    const script = (address: string) => `(${load.toString()})(${JSON.stringify(address)})()`
    return compareWithBaseline(
      15,
      () => ours.evaluate(script(`/local-file/${encodeURIComponent(picture)}`)),
      () => bare.evaluate(script('/picture')),
    )
  })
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
  while (!(await pages(port)).some((url) => url.includes(address) && !url.includes('/enter/'))) {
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

const pages = (port: number): Promise<string[]> =>
  fetch(`http://127.0.0.1:${port}/json/list`).then(
    async (answer) => ((await answer.json()) as { url: string }[]).map(({ url }) => url),
    () => [],
  )

/** Opens the application's window, and a page from a minimal server for comparison. */
async function withBarePage(
  measure: (ours: Page, bare: Page, picture: string) => Promise<Comparison>,
): Promise<Comparison> {
  const orvella = await openOrvella()
  const picture = join(orvella.folder, 'picture.jpg')
  writeFileSync(picture, randomBytes(PICTURE_BYTES))
  const server = createServer((request, response) => {
    if (request.url === '/picture') createReadStream(picture).pipe(response)
    else response.writeHead(200, { 'content-type': 'text/html' }).end('<!doctype html>')
  })
  const sockets = new WebSocketServer({ server, perMessageDeflate: false })
  sockets.on('connection', (socket) => socket.on('message', (data) => socket.send(String(data))))
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const browser = await chromium.launch({
    executablePath: findBrowser()!,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })
  try {
    const bare = await browser.newPage()
    await bare.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
    return await measure(orvella.page, bare, picture)
  } finally {
    await browser.close()
    sockets.close()
    server.close()
    server.closeAllConnections()
    await orvella.end()
  }
}
