import { createServer } from 'node:http'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import type { AuthCallbackPayload, SignInProvider } from '../../shared/bridge/account'
import { logFailedSignIn, SIGN_IN_FAILED_MESSAGE, signInPageUrl } from './signInLinks'

export interface BrowserSignInOptions {
  accountServer: string
  openExternal: (url: string) => Promise<void>
  /** Called with the result of the sign-in: tokens or an error. */
  deliver: (payload: AuthCallbackPayload) => void
  port: number
  /** How long the server waits for the browser, in milliseconds. */
  lifeMs?: number
  /** How long the server stays open after it has answered the browser, so that the browser gets the whole page. */
  closeDelayMs?: number
}

/** Signs in through the system's browser, which returns the result to a small server on this computer. */
export class BrowserSignIn {
  /**
   * The server that the latest call of `openSignInPage` has opened. Results that reach an earlier server are ignored.
   */
  private oauthServer: Server | null = null

  constructor(private readonly options: BrowserSignInOptions) {}

  /** Resolves as soon as the page is open. `deliver` gets the result later. Cancels an earlier sign-in. */
  async openSignInPage(provider: SignInProvider): Promise<{ port: number }> {
    const { accountServer, openExternal, port, lifeMs = 5 * 60_000 } = this.options
    const earlier = this.oauthServer
    const server = createServer((request, response) =>
      this.answerAndDeliverResult(server, provider, request, response),
    )
    this.oauthServer = server
    if (earlier) close(earlier)
    try {
      await listen(server, port)
      setTimeout(() => close(server), lifeMs).unref()
      await openExternal(signInPageUrl(accountServer, provider, `http://127.0.0.1:${port}/auth/callback`))
    } catch (error) {
      close(server)
      throw error
    }
    return { port }
  }

  private answerAndDeliverResult(
    server: Server,
    provider: SignInProvider,
    request: IncomingMessage,
    response: ServerResponse,
  ): void {
    // Doesn't use `new URL`, because it throws for some addresses, and any website can send such an address to this
    // server.
    const [path, query] = (request.url ?? '').split('?', 2)
    const searchParams = new URLSearchParams(query)
    // Ignores requests for images or scripts, because they come from other websites. A real sign-in loads a page.
    const destination = request.headers['sec-fetch-dest'] ?? 'document'
    if (request.method !== 'GET' || path !== '/auth/callback' || destination !== 'document') {
      response.writeHead(404).end()
      return
    }
    const errorCode = searchParams.get('error')
    const accessToken = searchParams.get('access_token')
    if (errorCode) logFailedSignIn(errorCode, searchParams.get('error_description'))
    response.writeHead(200, {
      'Content-Type': 'text/html; charset=utf-8',
      'Cache-Control': 'no-store',
      'Referrer-Policy': 'no-referrer',
    })
    response.end(closingPage(Boolean(errorCode)))
    setTimeout(() => close(server), this.options.closeDelayMs ?? 1000)

    if (this.oauthServer !== server) return
    if (errorCode) this.options.deliver({ provider, error: SIGN_IN_FAILED_MESSAGE, errorCode })
    else if (accessToken) {
      this.options.deliver({ provider, accessToken, refreshToken: searchParams.get('refresh_token') })
    }
  }
}

function listen(server: Server, port: number): Promise<void> {
  return new Promise((resolve, reject) => {
    // This listener is never removed, because an 'error' event without a listener would crash the host.
    server.on('error', (error) => {
      reject(error)
      if (server.listening) console.warn('[SignIn] The callback server reported:', error.message)
    })
    server.listen(port, '127.0.0.1', resolve)
  })
}

/** Closes the server and all its connections. Browsers keep connections open, which would keep the port occupied. */
function close(server: Server): void {
  server.close()
  server.closeAllConnections()
}

/**
 * The page that the browser shows after the sign-in. Its address contains the tokens, so its script removes the address
 * from the browser's history.
 */
const closingPage = (failed: boolean): string => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>Sign In Complete</title>
<style>
  body { margin: 0; min-height: 100vh; display: grid; place-content: center; gap: 12px; text-align: center;
    background: #1a1f28; color: #f3efe6; font: 16px/1.5 system-ui, sans-serif }
  h1 { margin: 0; font-size: 28px; font-weight: 600 }
  p { margin: 0 }
</style>
<h1>${failed ? 'Sign In Failed' : 'Sign In Complete'}</h1>
<p>${failed ? SIGN_IN_FAILED_MESSAGE : 'You can close this tab and return to the app.'}</p>
<script>
  history.replaceState(null, '', '/')
  window.close()
</script>
</html>
`
