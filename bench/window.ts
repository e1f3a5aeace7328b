import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createReadStream, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { WebSocketServer } from 'ws'
import { launchBrowser } from '../script/launchBrowser'
import { openOrvella } from '../script/openOrvella'
import type { HostBridge } from '../shared/bridge'
import { compareWithBaseline } from './compareWithBaseline'
import type { Comparison } from './compareWithBaseline'

declare const hostBridge: HostBridge

const REQUESTS = 300
const PICTURE_BYTES = 5_000_000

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
  const browser = await launchBrowser()
  try {
    const bare = await browser.context.newPage()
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
