import type { SessionToSave } from '../../shared/bridge/account'
import type { AuthSessionStore } from './authSessionStore'

interface Answer {
  status: number
  text: string
  /** The parsed text, or null. */
  json: unknown
}

type Tokens = Pick<SessionToSave, 'accessToken' | 'refreshToken'>

interface Exchange {
  path: string
  answer: Promise<Answer>
  /** The tokens that have replaced the exchanged one. Missing until the account has answered. */
  next?: Tokens
}

/**
 * Exchanges refresh tokens for new sessions. The account accepts each refresh token only once: it signs the user out if
 * it gets one again. So the new session is saved at once, even if the page has ended meanwhile, and no token is sent
 * twice, even if several pages have it.
 */
export class RefreshTokens {
  /** The successful and the running exchanges since the host has started, by the token that they use up. */
  private readonly exchanges = new Map<string, Exchange>()

  constructor(private readonly saved: Pick<AuthSessionStore, 'read' | 'save'>) {}

  /**
   * Calls `send` with the token, which uses it up. If the token is already used up, calls `send` with the newest token
   * instead. Exception: if the newest token came from a request to the same `path`, returns the answer to that request
   * again.
   */
  async exchangeOnce(token: string, path: string, send: (token: string) => Promise<Answer>): Promise<Answer> {
    const known = this.exchanges.get(token)
    if (!known) {
      const exchange: Exchange = { path, answer: this.sendAndSave(token, send) }
      this.exchanges.set(token, exchange)
      return exchange.answer
    }
    const isLatest = !known.next || !this.exchanges.has(known.next.refreshToken)
    if (known.path === path && isLatest) return known.answer
    await known.answer.catch(() => {})
    return this.exchangeOnce(known.next?.refreshToken ?? token, path, send)
  }

  /**
   * Returns the session with the newest tokens, because a page may save its session with tokens that are already used
   * up.
   */
  withUnusedTokens(session: SessionToSave): SessionToSave {
    let newest = session
    for (;;) {
      const next = this.exchanges.get(newest.refreshToken)?.next
      if (!next) return newest
      newest = { ...newest, ...next }
    }
  }

  private async sendAndSave(token: string, send: (token: string) => Promise<Answer>): Promise<Answer> {
    let next: Tokens | null = null
    try {
      const answer = await send(token)
      next = tokensIn(answer.json)
      return answer
    } finally {
      if (next) {
        this.exchanges.get(token)!.next = next
        this.replaceSavedTokens(token, next)
      } else this.exchanges.delete(token)
    }
  }

  /** Does nothing if the saved session doesn't have the token `used`, for example because the user has signed out. */
  private replaceSavedTokens(used: string, next: Tokens): void {
    const before = this.saved.read()
    if (!before || !('refreshToken' in before) || before.refreshToken !== used) return
    try {
      this.saved.save({ ...before, ...next, savedAt: Math.max(Date.now(), (before.savedAt ?? 0) + 1) })
    } catch (error) {
      console.error('[SignIn] The renewed session could not be saved:', error)
    }
  }
}

function tokensIn(json: unknown): Tokens | null {
  const { session } = (json ?? {}) as { session?: { access_token?: unknown; refresh_token?: unknown } }
  const { access_token: accessToken, refresh_token: refreshToken } = session ?? {}
  return typeof accessToken === 'string' && typeof refreshToken === 'string' && refreshToken
    ? { accessToken, refreshToken }
    : null
}
