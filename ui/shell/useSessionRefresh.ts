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
 * Renews the user's access token before it ends, and as soon as somebody comes back to the window. Timers stand still
 * while the computer sleeps, so the clock is read once a minute.
 */
export function useSessionRefresh(userId: string | undefined, tokens: SessionTokens): void {
  useEffect(() => {
    if (!userId) return
    const listening = new AbortController()
    /** Milliseconds since the epoch. */
    let dueAt = Infinity

    const plan = () => {
      const expiry = tokens.getTokenExpiry()
      const now = Date.now()
      const delay = Math.min(longestDelay, Math.max(shortestDelay, (expiry ?? 0) - lead - now))
      dueAt = expiry === null ? Infinity : now + delay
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
    const timer = window.setInterval(() => {
      if (Date.now() >= dueAt) void refresh()
    }, shortestDelay)
    window.addEventListener('auth:session-refreshed', plan, listening)
    window.addEventListener('focus', onReturn, listening)
    document.addEventListener('visibilitychange', onReturn, listening)
    return () => {
      listening.abort()
      window.clearInterval(timer)
    }
  }, [userId, tokens])
}
