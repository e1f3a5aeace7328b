import type { SessionResponse } from './accountUser'
import { isWebPage, RequestFailure } from '../requestFailure'

interface RefreshSteps {
  readRefreshToken(): string | null
  /** Possibly a newer one than the token that was refused. */
  readLatestRefreshToken?(): string | null
  requestRefresh(refreshToken: string): Promise<SessionResponse>
  persistSession(response: SessionResponse): void
  onRefreshed(response: SessionResponse): void
  /** The server wants none of the tokens. */
  onExpired(error: unknown): void
  isRejection?(error: unknown): boolean
}

/** Anything else may pass: no network, a busy server, half an answer, or the page of a firewall in between. */
export const isRefreshRejection = (error: unknown): boolean =>
  error instanceof RequestFailure && (error.status === 401 || error.status === 403) && !isWebPage(error.body)

/** Exchanges the refresh token for a new session, once for everybody who asks meanwhile. */
export class SessionRefresher {
  private running: Promise<SessionResponse> | null = null

  constructor(private readonly steps: RefreshSteps) {}

  refresh(): Promise<SessionResponse> {
    this.running ??= this.run().finally(() => (this.running = null))
    return this.running
  }

  private async run(): Promise<SessionResponse> {
    const { readRefreshToken, readLatestRefreshToken = readRefreshToken, onRefreshed, onExpired } = this.steps
    const { isRejection = isRefreshRejection } = this.steps
    const token = readRefreshToken()
    if (!token) throw new Error('No refresh token available')

    const response = await this.exchange(token)
      .catch((refused: unknown) => {
        if (!isRejection(refused)) throw refused
        const latest = readLatestRefreshToken()
        return latest && latest !== token ? this.exchange(latest) : Promise.reject(refused)
      })
      .catch((error: unknown) => {
        if (isRejection(error)) onExpired(error)
        throw error
      })
    onRefreshed(response)
    return response
  }

  private async exchange(refreshToken: string): Promise<SessionResponse> {
    const response = await this.steps.requestRefresh(refreshToken)
    if (!response?.session?.access_token || !response.session.refresh_token) {
      throw new Error('Refresh response did not include a session')
    }
    this.steps.persistSession(response)
    return response
  }
}
