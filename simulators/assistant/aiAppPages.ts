import type { IncomingMessage, ServerResponse } from 'node:http'
import { AiApp } from './aiApp'
import page from './aiAppPage.html?raw'
import script from './aiAppPage.js?raw'
import style from './aiAppPage.css?raw'

const files: Record<string, [type: string, content: string]> = {
  '': ['text/html; charset=utf-8', page],
  '/page.js': ['text/javascript; charset=utf-8', script],
  '/page.css': ['text/css; charset=utf-8', style],
}

/**
 * The security policy of preview pages, which show the pictures of a tool's answer in the AI app. As in real AI apps,
 * these pages can load nothing from other servers.
 */
const previewPolicy = [
  'sandbox allow-scripts',
  "default-src 'none'",
  "script-src 'unsafe-inline'",
  "style-src 'unsafe-inline'",
].join('; ')

/** The pages of simulated AI apps. Each open page has an AI app of its own, which ends when the page is closed. */
export class AiAppPages {
  static readonly path = '/ai-app'
  private readonly apps = new Map<string, AiApp>()
  private started = 0

  /** `launcher` is the program that the AI apps start. The pages can't choose another one. */
  constructor(private readonly launcher: string) {}

  async answerRequest(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://home')
    const place = pathname.slice(AiAppPages.path.length)
    const file = files[place]
    if (file) return void response.writeHead(200, { 'content-type': file[0] }).end(file[1])
    if (place === '/connection') return this.open(searchParams.get('name') ?? '', response)

    const app = this.apps.get(searchParams.get('app') ?? '')
    if (!app) return void response.writeHead(404).end()
    if (place === '/preview') {
      const { result } = await app.request('resources/read', { uri: searchParams.get('uri') })
      const [content] = (result as { contents: { text: string }[] } | undefined)?.contents ?? []
      response.writeHead(content ? 200 : 404, {
        'content-type': 'text/html; charset=utf-8',
        'content-security-policy': previewPolicy,
      })
      return void response.end(content?.text)
    }
    const parts: Buffer[] = []
    for await (const part of request) parts.push(part as Buffer)
    const answer = await app.request('tools/call', JSON.parse(Buffer.concat(parts).toString()) as object)
    response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(answer))
  }

  close(): void {
    for (const app of this.apps.values()) app.close()
  }

  /**
   * Starts an AI app for a page. Sends the app's number and tools to the page, and sends both again whenever the tools
   * change.
   */
  private async open(name: string, response: ServerResponse): Promise<void> {
    response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-store' })
    const number = String((this.started += 1))
    const tell = (news: object) => response.write(`data: ${JSON.stringify(news)}\n\n`)
    const tellTools = async () => tell({ app: number, tools: (await app.request('tools/list')).result })
    const app = new AiApp(this.launcher, (method) => {
      if (method === 'notifications/tools/list_changed') void tellTools()
    })
    this.apps.set(number, app)
    response.on('close', () => {
      this.apps.delete(number)
      app.close()
    })
    void app.ended.then(() => {
      tell({ ended: true })
      response.end()
    })
    await app.connect(name)
    await tellTools()
  }
}
