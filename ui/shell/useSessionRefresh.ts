import { useEffect } from 'react'

const lead = 300_000
const shortestDelay = 60_000
const longestDelay = 360 * 60_000

/** What keeps the access token. */
interface SessionTokens {
  /** Milliseconds since the epoch; null for a token that doesn't say. */
  getTokenExpiry(): number | null
  /** Whether it ends within so many milliseconds. */
  isTokenExpired(margin: number): boolean
  refreshToken(): Promise<unknown>
}

/**
 * Renews the user's access token before it ends: by a timer, and as soon as somebody comes back to a window that
 * has slept. Whoever renewed the token, the timer is planned anew.
 */
export function useSessionRefresh(userId: string | undefined, tokens: SessionTokens): void {
  useEffect(() => {
    if (!userId) return
    const listening = new AbortController()
    let timer: number | undefined

    const plan = () => {
      window.clearTimeout(timer)
      const expiry = tokens.getTokenExpiry()
      if (listening.signal.aborted || expiry === null) return
      const delay = Math.max(shortestDelay, expiry - lead - Date.now())
      timer = window.setTimeout(() => void refresh(), Math.min(delay, longestDelay))
    }
    const refresh = async () => {
      try {
        await tokens.refreshToken()
      } catch (error) {
        console.error('Scheduled session refresh failed:', error instanceof Error ? error.message : error)
      }
      plan()
    }
    const onReturn = () => {
      if (!document.hidden && tokens.isTokenExpired(lead)) void refresh()
    }

    plan()
    window.addEventListener('auth:session-refreshed', plan, listening)
    window.addEventListener('focus', onReturn, listening)
    document.addEventListener('visibilitychange', onReturn, listening)
    return () => {
      listening.abort()
      window.clearTimeout(timer)
    }
  }, [userId, tokens])
}
