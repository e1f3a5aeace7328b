import type { SavedSession, SignedOutMarker } from '../../../shared/bridge/account'
import type { HostBridge } from '../../../shared/bridge'
import { hostBridge } from '../../bridge'
import { withoutInvalidNamesAndAddresses, type AccountUser } from './accountUser'

export interface Session {
  accessToken: string | null
  refreshToken: string | null
  user: AccountUser | null
  /**
   * The time of the last change to this session, in milliseconds. Each change, and the sign-out, gets a later time than
   * the change before, even if the clock was set back.
   */
  savedAt: number
}

type SessionChanges = Partial<Omit<Session, 'savedAt'>>

/**
 * Which copy of the session was used at the start. "durable": the copy on disk. "in-sync": both were equal. "local":
 * the page's copy, because it was newer. "migrated": the page's copy, because there was none on disk or its age wasn't
 * known. "signed-out": none, because the user has signed out. "empty": none was saved.
 */
export type UsedCopy = 'migrated' | 'local' | 'signed-out' | 'durable' | 'in-sync' | 'empty'

interface SessionStoreOptions {
  /** Returns the host, which stores a copy of the session on disk. */
  host?: () => Pick<HostBridge['auth'], 'readSavedSession' | 'saveSession' | 'clearSavedSession'>
  now?: () => number
  /**
   * False if the page is open in the user's own browser. Local storage must not contain the session then: after Orvella
   * has quit, another user of the computer could serve a page at the same address, which could read the session.
   */
  isPagePrivate?: boolean
}

/**
 * Stores the session of the signed-in user: first in a file of the host, then in the page. The account server accepts
 * each refresh token only once, so the next token must not get lost.
 */
export class SessionStore {
  private readonly host: NonNullable<SessionStoreOptions['host']>
  private readonly now: () => number
  /** Contains the page's copy of the session if local storage must not contain it. Otherwise null. */
  private readonly memory: Map<string, string> | null
  private ending = new AbortController()

  constructor({
    host = () => hostBridge.auth,
    now = Date.now,
    isPagePrivate = window.hostValues?.hasDisplay ?? true,
  }: SessionStoreOptions = {}) {
    this.host = host
    this.now = now
    this.memory = isPagePrivate ? null : this.moveOutOfLocalStorage()
  }

  /** Aborted at the next sign-out or sign-in. Use it to cancel requests for this user. */
  get sessionSignal(): AbortSignal {
    return this.ending.signal
  }

  getAccessToken(): string | null {
    return this.read('auth_token')
  }

  getRefreshToken(): string | null {
    return this.read('refresh_token')
  }

  /** Also returns a user whose session has ended, until this user signs out (see `clearTokensOnly`). */
  getUser(): AccountUser | null {
    try {
      const user = JSON.parse(this.read('auth_user') ?? 'null') as AccountUser | null
      return user && withoutInvalidNamesAndAddresses(user)
    } catch {
      return null
    }
  }

  /** The newest refresh token. If Orvella has renewed the session in another browser tab, this is the token on disk. */
  getLatestRefreshToken(): string | null {
    const saved = this.readCopyOnDisk()
    return saved && 'refreshToken' in saved && saved.refreshToken && (saved.savedAt ?? 0) >= this.savedAt
      ? saved.refreshToken
      : this.getRefreshToken()
  }

  save(changes: SessionChanges): Session {
    const session = { ...this.readPageCopy(), ...changes, savedAt: this.timeAfterLastChange() }
    this.writeCopyOnDisk(session)
    this.writePageCopy(session)
    return session
  }

  /**
   * Forgets the previous user in the window. Call this before the first `save` of a new sign-in, so that its tokens are
   * never stored with the previous user.
   */
  clearPageCopyForNextSignIn(): void {
    this.abortSessionSignal()
    this.writePageCopy({ accessToken: null, refreshToken: null, user: null, savedAt: this.savedAt })
  }

  /** Deletes the session in the page and on disk, and aborts `sessionSignal`. */
  clear(): void {
    const signedOutAt = this.timeAfterLastChange()
    this.abortSessionSignal()
    try {
      const answer = this.host().clearSavedSession({ signedOutAt })
      if (!answer.ok) throw new Error(answer.error)
    } catch (error) {
      console.error('Could not clear the saved session:', error)
    }
    this.writePageCopy({ accessToken: null, refreshToken: null, user: null, savedAt: 0 })
  }

  /** Deletes the tokens that the account has refused, but keeps their user, who is asked to sign in again. */
  clearTokensOnly(): void {
    const user = this.getUser()
    this.clear()
    this.write('auth_user', user && JSON.stringify(user))
  }

  /**
   * Replaces the older copy of the session by the newer one: the window's, or that on disk. Call this once, before the
   * first rendering.
   */
  restore(): UsedCopy {
    const pageCopy = this.readPageCopy()
    const saved = this.readCopyOnDisk()
    const isLater = (stamp: number | null | undefined) =>
      pageCopy.refreshToken !== null && pageCopy.savedAt > (stamp ?? 0)

    if (pageCopy.refreshToken && (!saved || !pageCopy.savedAt)) {
      const session = { ...pageCopy, savedAt: this.now() }
      this.writeCopyOnDisk(session)
      this.writePageCopy(session)
      return 'migrated'
    }
    if (!saved) return 'empty'
    if (isLater('signedOutAt' in saved ? saved.signedOutAt : saved.savedAt)) {
      this.writeCopyOnDisk(pageCopy)
      return 'local'
    }
    if ('signedOutAt' in saved) {
      if (pageCopy.accessToken || pageCopy.refreshToken) {
        this.writePageCopy({ accessToken: null, refreshToken: null, user: null, savedAt: 0 })
      }
      return 'signed-out'
    }
    if (saved.refreshToken === pageCopy.refreshToken && saved.savedAt === pageCopy.savedAt) return 'in-sync'
    this.writePageCopy(saved)
    return 'durable'
  }

  private abortSessionSignal(): void {
    this.ending.abort()
    this.ending = new AbortController()
  }

  private get savedAt(): number {
    return Number(this.read('auth_session_saved_at')) || 0
  }

  private timeAfterLastChange(): number {
    return Math.max(this.now(), this.savedAt + 1)
  }

  private readPageCopy(): Session {
    return {
      accessToken: this.getAccessToken(),
      refreshToken: this.getRefreshToken(),
      user: this.getUser(),
      savedAt: this.savedAt,
    }
  }

  private writePageCopy({ accessToken, refreshToken, user, savedAt }: Session): void {
    this.write('auth_token', accessToken)
    this.write('refresh_token', refreshToken)
    this.write('auth_user', user && JSON.stringify(user))
    this.write('auth_session_saved_at', savedAt ? String(savedAt) : null)
  }

  private moveOutOfLocalStorage(): Map<string, string> {
    const taken = new Map<string, string>()
    for (const key of ['auth_token', 'refresh_token', 'auth_user', 'auth_session_saved_at']) {
      const text = this.read(key)
      if (text) taken.set(key, text)
      this.write(key, null)
    }
    return taken
  }

  private read(key: string): string | null {
    if (this.memory) return this.memory.get(key) || null
    try {
      return localStorage.getItem(key) || null
    } catch {
      return null
    }
  }

  private write(key: string, text: string | null): void {
    if (this.memory) return void this.memory.set(key, text ?? '')
    try {
      if (text) localStorage.setItem(key, text)
      else localStorage.removeItem(key)
    } catch (error) {
      console.error(`Error saving ${key}:`, error)
    }
  }

  private readCopyOnDisk(): SavedSession | SignedOutMarker | null {
    try {
      const answer = this.host().readSavedSession()
      if (!answer.ok) throw new Error(answer.error)
      return answer.session
    } catch (error) {
      console.warn('Could not read the saved session:', error)
      return null
    }
  }

  private writeCopyOnDisk({ refreshToken, ...session }: Session): void {
    if (!refreshToken) return
    try {
      const answer = this.host().saveSession({ ...session, refreshToken })
      if (!answer.ok) throw new Error(answer.error)
    } catch (error) {
      console.error('Could not save the session to disk:', error)
    }
  }
}

export const sessionStore = new SessionStore()
