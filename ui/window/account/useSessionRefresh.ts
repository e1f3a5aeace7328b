import { useEffect } from 'react'

const lead = 300_000
const shortestDelay = 60_000
const longestDelay = 360 * 60_000

/** The functions of the auth service that `useSessionRefresh` calls. */
interface SessionTokens {
  /** The time at which the token expires, in milliseconds since the epoch. Null if the token has no expiry time. */
  getTokenExpiry(): number | null
  /** Whether the token expires within `margin` milliseconds. */
  isTokenExpired(margin: number): boolean
  refreshToken(): Promise<unknown>
}

/**
 * Renews the user's access token five minutes before it expires, but after six hours at the latest. Checks the time
 * once a minute, because a single long timer would stop while the computer sleeps. Also checks the token when the user
 * returns to the window.
 */
export function useSessionRefresh(userId: string | undefined, tokens: SessionTokens): void {
  useEffect(() => {
    if (!userId) return
    const listening = new AbortController()
    /** The time of the next renewal, in milliseconds since the epoch. */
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
