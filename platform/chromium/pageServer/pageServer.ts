import { once } from 'node:events'
import { createServer } from 'node:http'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { join } from 'node:path'
import type { Duplex } from 'node:stream'
import { WebSocketServer } from 'ws'
import type { WebSocket } from 'ws'
import type { DesktopPage, PageHandlers } from '../../desktop'
import { Admission } from './admission'
import { StartPages } from '../windows/startPages'
import { sendFile } from './sendFile'
import {
  contentSecurityPolicy,
  darkPage,
  withTitleAndScripts,
  redirectScriptTag,
  newNonce,
  emptyPageWithStylesOf,
} from './pageHtml'
import { QUESTION_PAGE } from '../windows/windowBrowser'
import type { ChromiumWindow } from '../windows/window'

/** Provides the page: the built one, or the one for development. */
export interface PageSource {
  html(path: string): Promise<string>
  /** Sends the page's scripts, styles and fonts. */
  serve(request: IncomingMessage, response: ServerResponse): Promise<void>
  /**
   * Handles web sockets that aren't for the host, such as those of the development server. If it returns false, the
   * socket is closed.
   */
  upgrade?(request: IncomingMessage, socket: Duplex, head: Buffer): boolean
  /** True for the development page, because its inline scripts have no nonce. */
  readonly allowsInlineScripts?: boolean
}

export interface ServerParts {
  secret: string
  /** The host name in the page's address. Undefined means 127.0.0.1. */
  hostName(): string | undefined
  source: PageSource
  /** The folder with the icons, and with the script that draws menus and dialogs. */
  app: string
  /** Lets pages connect only to this computer, also in a browser that Orvella didn't start. */
  loopbackOnly: boolean
  pageHandlers(): PageHandlers
  /** Returns the window with this id, or the newest window if the id is null. Null if there is no such window. */
  windowFor(id: string | null): ChromiumWindow | null
  onOverlay(window: ChromiumWindow, socket: WebSocket): void
  /**
   * Called with the message of another launch of Orvella. Returns the answer, or null if the message has the wrong key.
   */
  onLaunch(message: string): string | null
}

// The largest message that the page may send. If the path of a dropped picture is unknown, the page sends the whole
// picture in one message.
const LARGEST_FRAME = 512 * 1024 * 1024
const LARGEST_QUESTION = 16 * 1024 * 1024

/**
 * Serves the page and local pictures, and passes the page's requests to the host. Accepts only pages that have the
 * secret of this run.
 */
export class PageServer {
  readonly startPages = new StartPages()
  private readonly pages = new Set<DesktopPage>()
  private readonly server: Server
  private readonly sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: LARGEST_FRAME,
  })
  private admission!: Admission

  constructor(private readonly parts: ServerParts) {
    this.server = createServer((request, response) => {
      this.answer(request, response).catch((error: unknown) => {
        console.error('[Desktop] A request of the page failed:', error)
        if (response.headersSent) response.destroy()
        else response.writeHead(500).end()
      })
    })
    this.server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) =>
      this.upgrade(request, socket, head),
    )
  }

  /**
   * Listens on exactly this port, so 0 isn't allowed. Rejects with EADDRINUSE if another program uses the port.
   * `singleInstance.ts` chooses the port, because a taken port also shows that Orvella is already running.
   */
  async listen(port: number): Promise<void> {
    const listening = once(this.server, 'listening')
    this.server.listen({ port, host: '127.0.0.1', exclusive: true })
    await listening
    this.admission = new Admission(port, this.parts.secret, this.parts.hostName())
  }

  get isListening(): boolean {
    return this.server.listening
  }

  get origin(): string {
    return this.admission.origin
  }

  get cookie(): { name: string; value: string } {
    return { name: this.admission.cookieName, value: this.admission.secret }
  }

  /** The page's address with the secret, for a browser that Orvella didn't start. */
  get addressWithSecret(): string {
    return `${this.origin}/?key=${this.admission.secret}`
  }

  close(): void {
    this.server.close()
    this.server.closeAllConnections()
    for (const socket of this.sockets.clients) socket.terminate()
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { admission, parts } = this
    // Joins the two texts instead of calling `new URL(path, origin)`, which would take "x" in the path
    // "//x/local-file/…" for a host name.
    const address = this.origin + (request.url ?? '/')
    // Other programs may send invalid addresses.
    if (!URL.canParse(address)) {
      response.writeHead(403).end()
      return
    }
    const { pathname, search, searchParams } = new URL(address)
    if (pathname === '/launch' && request.method === 'POST') {
      const answer = admission.mayBeFromSecondCopyOfOrvella(request.headers)
        ? parts.onLaunch(await readText(request))
        : null
      response.writeHead(answer === null ? 403 : 200).end(answer ?? '')
      return
    }
    const page =
      admission.hasOwnHostName(request.headers) && this.startPages.realPageAddressOf(pathname + search)
    if (page) {
      response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' })
      response.write(darkPage)
      response.end(redirectScriptTag(await page))
      return
    }
    if (pathname === '/' && admission.hasOwnHostName(request.headers) && searchParams.has('key')) {
      if (admission.isSecret(searchParams.get('key'))) {
        const cookie = `${admission.cookieName}=${admission.secret}; HttpOnly; SameSite=Strict; Path=/`
        response.writeHead(200, {
          'content-type': 'text/html',
          'set-cookie': cookie,
          'referrer-policy': 'no-referrer',
        })
        response.end(darkPage + redirectScriptTag('/'))
        return
      }
    }
    if (!admission.admits(request.headers, { requiresOrigin: request.method !== 'GET' })) {
      response.writeHead(403).end()
      return
    }
    await this.answerOwnPage(request, response, pathname, searchParams)
  }

  private async answerOwnPage(
    request: IncomingMessage,
    response: ServerResponse,
    pathname: string,
    searchParams: URLSearchParams,
  ): Promise<void> {
    const { parts } = this
    const window = parts.windowFor(searchParams.get('window'))
    if (pathname.startsWith('/local-file/')) {
      await this.answerLocalFile(request, response, searchParams)
    } else if (pathname === '/ask' && request.method === 'POST' && window) {
      const question = await readText(request)
      response.writeHead(200, { 'content-type': 'application/json' })
      response.end(parts.pageHandlers().onSynchronousRequest(window, question))
    } else if (pathname === '/overlay.js') {
      await sendFile(join(parts.app, 'overlay.js'), request, response)
    } else if (pathname === '/icon.svg') {
      await sendFile(join(parts.app, 'icons', 'orvella.svg'), request, response)
    } else if (request.headers['sec-fetch-dest'] === 'document' || pathname === '/') {
      if (!window) {
        response.writeHead(404).end()
        return
      }
      const nonce = newNonce()
      const html = await parts.source.html(pathname)
      response.writeHead(200, {
        'content-type': 'text/html; charset=utf-8',
        'cache-control': 'no-store',
        'content-security-policy': contentSecurityPolicy(
          this.origin,
          parts.source.allowsInlineScripts ? null : nonce,
          parts.loopbackOnly,
        ),
      })
      response.end(
        withTitleAndScripts(pathname === QUESTION_PAGE ? emptyPageWithStylesOf(html) : html, {
          nonce,
          title: window.options.title,
          values: parts.pageHandlers().pageValues(window),
        }),
      )
    } else {
      await parts.source.serve(request, response)
    }
  }

  private async answerLocalFile(
    request: IncomingMessage,
    response: ServerResponse,
    searchParams: URLSearchParams,
  ): Promise<void> {
    let path
    try {
      path = decodeURIComponent((request.url ?? '').slice('/local-file/'.length).split('?')[0]!)
    } catch {
      request.destroy()
      return
    }
    // A local file that is opened as a page must not have the rights of Orvella's page.
    const headers = { 'content-security-policy': "sandbox; default-src 'none'" }
    const refusal = await this.parts
      .pageHandlers()
      .onLocalFile(
        path,
        (served, shrink) => sendFile(served, request, response, headers, shrink),
        Number(searchParams.get('width')) || null,
        searchParams.get('part'),
      )
    if (refusal && !response.headersSent) {
      response.writeHead(refusal.status, refusal.statusText, { 'cache-control': 'no-store' }).end()
    }
  }

  private upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    // The request is checked before its address is read, because other programs may send addresses that make `new URL`
    // throw.
    if (!this.admission.admits(request.headers, { requiresOrigin: true })) {
      socket.destroy()
      return
    }
    const { pathname, searchParams } = new URL(request.url ?? '/', this.origin)
    const window = this.parts.windowFor(searchParams.get('window'))
    if (pathname === '/bridge' && window) {
      this.sockets.handleUpgrade(request, socket, head, (opened) => this.connectPage(window, opened))
    } else if (pathname === '/overlay' && window) {
      this.sockets.handleUpgrade(request, socket, head, (opened) => this.parts.onOverlay(window, opened))
    } else if (!this.parts.source.upgrade?.(request, socket, head)) {
      socket.destroy()
    }
  }

  private connectPage(window: ChromiumWindow, socket: WebSocket): void {
    const { pageHandlers } = this.parts
    const page = { destroyed: false, window, send: (frame: string | Uint8Array) => socket.send(frame) }
    window.page = page satisfies DesktopPage
    this.pages.add(page)
    socket.on('message', (data, isBinary) => {
      try {
        pageHandlers().onFrame(page, isBinary ? (data as Buffer) : (data as Buffer).toString())
      } catch (error) {
        console.error('[Desktop] A message from a page could not be handled:', error)
      }
    })
    socket.on('error', () => socket.terminate())
    socket.on('close', () => {
      page.destroyed = true
      this.pages.delete(page)
      if (window.page === page) {
        // The window's page was closed. If the user has opened the window in another tab too, the host now uses that
        // tab.
        window.page = [...this.pages].find((other) => other.window === window) ?? null
        window.loaded &&= window.page !== null
      }
    })
  }
}

async function readText(request: IncomingMessage): Promise<string> {
  const parts: Buffer[] = []
  let length = 0
  for await (const part of request as AsyncIterable<Buffer>) {
    length += part.length
    if (length > LARGEST_QUESTION) throw new Error('This question is too long')
    parts.push(part)
  }
  return Buffer.concat(parts).toString()
}
