import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Chat } from '../host/assistant/chat'
import { AssistantControlServer } from '../host/assistant/controlServer'
import { createThumbnailMaker } from '../host/assistant/previewThumbnails'
import { ArtCatalogueClient } from '../host/assistant/tools/artCatalogueClient'
import { KnownArtworks } from '../host/assistant/tools/knownArtworks'
import { searchTools } from '../host/assistant/tools/searchTools'
import type { ToolContext } from '../host/assistant/tools/toolContext'
import { createInProcessPictureWork } from '../host/images/process/pictureWork'
import { SharpLoader } from '../host/images/decoding/sharpLoader'
import { startAccountServer } from '../simulators/account/accountServer'
import { compareWithBaseline, medianRound, type Comparison } from './compareWithBaseline'

const adapter = fileURLToPath(new URL('adapter.cjs', import.meta.url))
const MiB = 1024 * 1024

/** Starts a program with Node.js and talks to it, as AI apps do with the adapter. */
function startAsAiApp(args: string[], data: string) {
  const child = spawn(process.execPath, args, {
    env: { ORVELLA_DATA: data },
    stdio: ['pipe', 'pipe', 'ignore'],
  })
  const firstLine = () =>
    new Promise<void>((resolve) => {
      const look = (chunk: Buffer) => {
        if (!chunk.includes(10)) return
        child.stdout.off('data', look)
        resolve()
      }
      child.stdout.on('data', look)
    })
  return {
    async ask(method: string, params: object): Promise<void> {
      const answered = firstLine()
      child.stdin.write(`${JSON.stringify({ jsonrpc: '2.0', id: 0, method, params })}\n`)
      await answered
    },
    end: () =>
      new Promise((resolve) => {
        child.once('exit', resolve)
        child.stdin.end()
      }),
  }
}

async function withAssistantServer<T>(work: (data: string) => Promise<T>): Promise<T> {
  const data = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  const server = new AssistantControlServer({
    userDataDir: data,
    appVersion: '1',
    socketPath: join(data, 'a.sock'),
    handlers: { send_art_to_tv: async ({ image_data }) => ({ length: String(image_data).length }) },
  })
  server.setEnabled(true)
  server.start()
  while (!server.getStatus().listening) await new Promise((resolve) => setTimeout(resolve, 5))
  try {
    return await work(data)
  } finally {
    server.stop()
    rmSync(data, { recursive: true, force: true })
  }
}

/**
 * The time from starting the adapter until an AI app can begin a chat. Baseline: a Node.js process that only answers
 * one line.
 */
export const measureStartOfChat = (): Promise<Comparison> =>
  withAssistantServer(async (data) => {
    const bare =
      "process.stdin.once('data', () => console.log('{}')); process.stdin.on('end', () => process.exit())"
    const measureStart = async (args: string[]) => {
      const start = performance.now()
      const app = startAsAiApp(args, data)
      await app.ask('initialize', { clientInfo: { name: 'bench' } })
      const ms = performance.now() - start
      await app.end()
      return ms
    }
    const rounds: Comparison[] = []
    for (let round = 0; round < 20; round++) {
      rounds.push({ ours: await measureStart([adapter]), baseline: await measureStart(['-e', bare]) })
    }
    return medianRound(rounds)
  })

/** An AI app sends a picture of 30 MB through the adapter to the host. Baseline: a picture of 3 MB. */
export const measurePictureThroughAdapter = (): Promise<Comparison> =>
  withAssistantServer(async (data) => {
    const app = startAsAiApp([adapter], data)
    await app.ask('initialize', {})
    const send = (length: number) => {
      const image_data = 'A'.repeat(length)
      return () => app.ask('tools/call', { name: 'send_art_to_tv', arguments: { image_data } })
    }
    // An AI app sends pictures as Base64, which takes a third more.
    const result = await compareWithBaseline(5, send(40 * MiB), send(4 * MiB))
    await app.end()
    return result
  })

/**
 * Searching for art with the tool `search_art`, as an AI app does. Baseline: only requesting the results from the
 * account server, and downloading and reducing their thumbnails.
 */
export async function measureAssistantSearch(): Promise<Comparison> {
  const account = await startAccountServer()
  const server = { accountServer: account.origin, applicationIdentity: 'orvella-desktop' }
  const images = new SharpLoader()
  const tools = searchTools({
    account: new ArtCatalogueClient(server),
    known: new KnownArtworks(),
    makeThumbnail: createThumbnailMaker(createInProcessPictureWork(images)),
  } as ToolContext)

  const chat = new Chat()
  const bare = async () => {
    const headers = { Authorization: server.applicationIdentity }
    const answer = await fetch(`${account.origin}/api/cleveland/search?q=sea&limit=20`, { headers })
    const found = (await answer.json()) as { images: { urls: { thumb: string } }[] }
    await Promise.all(
      found.images.map(async ({ urls }) => {
        const bytes = Buffer.from(await (await fetch(urls.thumb)).arrayBuffer())
        const small = images.getSharp()(bytes).autoOrient().resize({ width: 320 }).jpeg({ quality: 70 })
        return (await small.toBuffer()).toString('base64')
      }),
    )
  }
  try {
    return await compareWithBaseline(20, () => tools.search_art!({ query: 'sea', limit: 20 }, chat), bare)
  } finally {
    await account.close()
  }
}
