import {
  ACCOUNT_OUT_OF_REACH_MESSAGE,
  isWebPage,
  parseJsonWithoutLocalFiles,
} from '../../../shared/serverAnswers'
import type { AccountServerRequest } from '../../../shared/bridge/account'
import { hostBridge } from '../../bridge'
import { rejectionOnLaterAbort } from '../../../shared/rejectionOnLaterAbort'
import { authorizationWhenSignedOut } from './accountServer'
import type { SessionResponse } from './accountUser'
import { RequestFailure, serverErrorText } from '../requestFailure'
import { SessionRefresher } from './sessionRefresher'
import { sessionStore, type SessionStore } from './sessionStore'

interface ApiAnswer<Body> {
  status: number
  /** A string if the server's answer isn't JSON, for example "" for an empty answer. */
  body: Body
}

type Query = Record<string, string | number | null | undefined>

interface ApiRequest extends Omit<AccountServerRequest, 'authorization'> {
  /** The path without the query. */
  path: string
  query?: Query
  /** If this signal is aborted, the client stops waiting for the answer. */
  signal?: AbortSignal
  /** A special time limit for requests that take longer or shorter than usual. */
  timeoutMs?: number
  /**
   * Sends the request instead of the client, for example through a special request to the host. Gets the
   * `Authorization` header, and resolves to the server's answer.
   */
  deliver?: (authorization: string) => Promise<{ status: number; text: string }>
}

interface ApiClientOptions {
  sessions?: SessionStore
  timeoutMs?: number
}

/**
 * Sends the window's requests to the account server, through the host. Throws a `RequestFailure` unless the request has
 * succeeded. If the server refuses an expired access token, the token is renewed and the request is repeated.
 */
export class ApiClient {
  private readonly sessions: SessionStore
  private readonly timeoutMs: number
  private readonly refresher: SessionRefresher
  /**
   * The running request for a new access token, after the server has refused the old one. Null if there is no such
   * request.
   */
  private renewal: Promise<unknown> | null = null

  constructor({ sessions = sessionStore, timeoutMs = 30_000 }: ApiClientOptions = {}) {
    this.sessions = sessions
    this.timeoutMs = timeoutMs

    this.refresher = new SessionRefresher({
      readRefreshToken: () => this.sessions.getRefreshToken(),
      readLatestRefreshToken: () => this.sessions.getLatestRefreshToken(),
      requestRefresh: (refreshToken) => this.requestNewTokens(refreshToken),
      persistSession: ({ session, user }) =>
        this.sessions.save({
          accessToken: session?.access_token ?? null,
          refreshToken: session?.refresh_token ?? null,
          ...(user && { user }),
        }),
      onRefreshed: ({ user }) =>
        window.dispatchEvent(new CustomEvent('auth:session-refreshed', { detail: { user: user ?? null } })),
      onExpired: (error) => {
        const status = error instanceof RequestFailure ? error.status : null
        console.warn('Session refresh rejected by the server:', serverErrorText(error) ?? status)
        this.sessions.clearTokensOnly()
        window.dispatchEvent(new CustomEvent('auth:session-expired'))
      },
    })
  }

  get<Body>(path: string, query?: Query, signal?: AbortSignal, timeoutMs?: number): Promise<ApiAnswer<Body>> {
    return this.send({ method: 'GET', path, query, signal, timeoutMs })
  }

  post<Body>(path: string, body?: unknown): Promise<ApiAnswer<Body>> {
    return this.send({ method: 'POST', path, body })
  }

  put<Body>(path: string, body?: unknown): Promise<ApiAnswer<Body>> {
    return this.send({ method: 'PUT', path, body })
  }

  delete<Body>(path: string): Promise<ApiAnswer<Body>> {
    return this.send({ method: 'DELETE', path })
  }

  /**
   * Renews the session and stores it. Throws if this fails. If the server has refused the refresh token, the tokens are
   * deleted, and the user must sign in again.
   */
  refreshSession(): Promise<SessionResponse> {
    return this.refresher.refresh()
  }

  async send<Body>(request: ApiRequest): Promise<ApiAnswer<Body>> {
    const { sessionSignal } = this.sessions
    let isRetry = false
    for (;;) {
      const token = this.sessions.getAccessToken()
      try {
        return await this.sendOnce<Body>(request, token ? `Bearer ${token}` : authorizationWhenSignedOut())
      } catch (failure) {
        const isRefused = failure instanceof RequestFailure && failure.status === 401
        // After a sign-out, the request must not be repeated with the next user's token.
        if (!isRefused || isRetry || sessionSignal.aborted || request.path.includes('/api/auth/'))
          throw failure
        if (this.renewal) await this.renewal
        else {
          isRetry = true
          await this.renewUnlessReplaced(token, failure)
        }
        if (sessionSignal.aborted) throw failure
      }
    }
  }

  /** Gets a new access token. Does nothing if the refused token has already been replaced. */
  private async renewUnlessReplaced(refused: string | null, failure: RequestFailure): Promise<void> {
    const token = this.sessions.getAccessToken()
    if (!token && !this.sessions.getRefreshToken()) throw failure
    if (token && refused && token !== refused) return
    this.renewal = this.refreshSession()
    try {
      await this.renewal
    } catch (error) {
      console.error('Token refresh failed:', error)
      throw failure
    } finally {
      this.renewal = null
    }
  }

  /**
   * Gets new tokens for a refresh token. If the user signs out meanwhile, the request is cancelled, because the new
   * tokens would sign the user in again.
   */
  private async requestNewTokens(refreshToken: string): Promise<SessionResponse> {
    const { sessionSignal } = this.sessions
    const body = { refresh_token: refreshToken }
    const request = { method: 'POST', path: '/api/auth/refresh', body } as const
    return (await this.sendOnce<SessionResponse>(request, '', sessionSignal)).body
  }

  private async sendOnce<Body>(
    request: ApiRequest,
    authorization: string,
    sessionSignal?: AbortSignal,
  ): Promise<ApiAnswer<Body>> {
    const { method, path } = request
    const { status, text } = await this.fetchText(request, authorization, sessionSignal)
    const ok = status >= 200 && status < 300
    if (ok && isWebPage(text)) throw new RequestFailure(ACCOUNT_OUT_OF_REACH_MESSAGE, method, path)
    const body = parseJsonOrText(text)
    if (ok) return { status, body: body as Body }
    throw new RequestFailure(`Request failed with status code ${status}`, method, path, status, body)
  }

  private async fetchText(request: ApiRequest, authorization: string, sessionSignal?: AbortSignal) {
    const { method, path, body, query = {}, signal, timeoutMs = this.timeoutMs } = request
    const timeout = AbortSignal.timeout(timeoutMs)
    const ending = AbortSignal.any([timeout, sessionSignal, signal].filter((signal) => signal !== undefined))
    try {
      ending.throwIfAborted()
      const answer = request.deliver
        ? request.deliver(authorization)
        : hostBridge.auth.askAccountServer({ method, path: withQuery(path, query), authorization, body })
      return await Promise.race([answer, rejectionOnLaterAbort(ending)])
    } catch {
      const isTimeout = timeout.aborted && !sessionSignal?.aborted && !signal?.aborted
      const reason = sessionSignal?.aborted
        ? 'You have signed out.'
        : signal?.aborted
          ? 'Nobody waits for this answer any more.'
          : isTimeout
            ? "Orvella's server takes too long to answer. Try again in a moment."
            : ACCOUNT_OUT_OF_REACH_MESSAGE
      throw new RequestFailure(reason, method, path, null, null, isTimeout)
    }
  }
}

function withQuery(path: string, query: Query): string {
  const given = Object.entries(query).filter(([, value]) => value != null)
  return given.length > 0 ? `${path}?${new URLSearchParams(given as [string, string][]).toString()}` : path
}

/** Parses an answer, or returns its text if it isn't JSON, such as an empty answer or an error page. */
function parseJsonOrText(text: string): unknown {
  try {
    return parseJsonWithoutLocalFiles(text, location.href)
  } catch {
    return text
  }
}

export const apiClient = new ApiClient()
