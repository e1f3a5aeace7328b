import { isWebPage } from '../../../shared/serverAnswers'
import type { SessionResponse } from './accountUser'
import { RequestFailure } from '../requestFailure'

interface RefreshSteps {
  readRefreshToken(): string | null
  /**
   * Reads the refresh token again after the server has refused it. If Orvella is open in several browser tabs, another
   * tab may have stored a newer token.
   */
  readLatestRefreshToken(): string | null
  requestRefresh(refreshToken: string): Promise<SessionResponse>
  persistSession(response: SessionResponse): void
  onRefreshed(response: SessionResponse): void
  /**
   * Called when the session has ended: the server has refused the refresh token. If another tab had stored a newer
   * token, the server has refused that token, too.
   */
  onExpired(error: unknown): void
}

/** Whether the server has really refused the token. All other failures may be temporary, such as a missing network. */
export const isRefreshRejection = (error: unknown): boolean =>
  error instanceof RequestFailure && (error.status === 401 || error.status === 403) && !isWebPage(error.body)

/** Exchanges the refresh token for a new session. Simultaneous calls share one request. */
export class SessionRefresher {
  private running: Promise<SessionResponse> | null = null

  constructor(private readonly steps: RefreshSteps) {}

  refresh(): Promise<SessionResponse> {
    this.running ??= this.refreshAndNotify().finally(() => (this.running = null))
    return this.running
  }

  private async refreshAndNotify(): Promise<SessionResponse> {
    const { readRefreshToken, readLatestRefreshToken, onRefreshed, onExpired } = this.steps
    const token = readRefreshToken()
    if (!token) throw new Error('No refresh token available')

    const response = await this.refreshAndStore(token)
      .catch((refused: unknown) => {
        if (!isRefreshRejection(refused)) throw refused
        const latest = readLatestRefreshToken()
        return latest && latest !== token ? this.refreshAndStore(latest) : Promise.reject(refused)
      })
      .catch((error: unknown) => {
        if (isRefreshRejection(error)) onExpired(error)
        throw error
      })
    onRefreshed(response)
    return response
  }

  private async refreshAndStore(refreshToken: string): Promise<SessionResponse> {
    const response = await this.steps.requestRefresh(refreshToken)
    if (!response?.session?.access_token || !response.session.refresh_token) {
      throw new Error('Refresh response did not include a session')
    }
    this.steps.persistSession(response)
    return response
  }
}
