import { accountServerOrigin } from './accountServer'
import type { AccountUser, SessionResponse } from './accountUser'
import { apiClient, type ApiClient } from './apiClient'
import { createSignOutGuard } from './signOutGuard'
import { withLinkedProviders } from './identities'
import { withErrorLoggedAndRethrown } from './withErrorLoggedAndRethrown'
import { sessionStore, type SessionStore } from './sessionStore'
import { isRefreshRejection } from './sessionRefresher'
import { parseOAuthCallbackUrl, type SignInResult } from './signInCallback'
import { getTokenExpiry } from './tokenExpiry'

type Tokens = NonNullable<SessionResponse['session']>

/** Signing up, in and out, and changes to the account itself, such as its password. */
export class AuthService {
  constructor(
    private readonly api: ApiClient = apiClient,
    private readonly sessions: SessionStore = sessionStore,
  ) {}

  getToken(): string | null {
    return this.sessions.getAccessToken()
  }

  getRefreshToken(): string | null {
    return this.sessions.getRefreshToken()
  }

  getUser(): AccountUser | null {
    return this.sessions.getUser()
  }

  saveUser(user: AccountUser | null): void {
    this.sessions.save({ user })
  }

  /** Replaces the stored tokens. Keeps those that `session` doesn't have. */
  saveSession(session: Tokens | null | undefined): void {
    if (!session) return
    const { access_token: accessToken, refresh_token: refreshToken } = session
    this.sessions.save({ ...(accessToken && { accessToken }), ...(refreshToken && { refreshToken }) })
  }

  /** Unlike `logout`, doesn't tell the server. */
  clearSession(): void {
    this.sessions.clear()
  }

  getTokenExpiry(): number | null {
    return getTokenExpiry(this.getToken())
  }

  /**
   * Whether the access token has expired, or expires within `marginMs` milliseconds. False if its expiry time is
   * unknown, because the server refuses expired tokens anyway.
   */
  isTokenExpired(marginMs = 60_000): boolean {
    const expiry = this.getTokenExpiry()
    return expiry !== null && expiry - marginMs <= Date.now()
  }

  /**
   * Creates an account. If the answer has no refresh token, the user isn't signed in yet, and must first confirm the
   * email address.
   */
  signup(email: string, password: string, displayName?: string): Promise<SessionResponse> {
    return withErrorLoggedAndRethrown('Signup error:', async () => {
      const { body } = await this.api.post<SessionResponse>('/api/auth/signup', {
        email,
        password,
        emailRedirectTo: `${accountServerOrigin()}/api/auth/email-verification-callback/desktop`,
        ...(displayName && { display_name: displayName }),
      })
      return this.storeSignInIfConfirmed(body)
    })
  }

  /** Signs the user in. Like after `signup`, the user may have to confirm the email address first. */
  login(email: string, password: string): Promise<SessionResponse> {
    return withErrorLoggedAndRethrown('Login error:', async () => {
      const { body } = await this.api.post<SessionResponse>('/api/auth/login', { email, password })
      return this.storeSignInIfConfirmed(body)
    })
  }

  /** Signs the user out at once, without waiting for the server. */
  async logout(): Promise<{ success: true }> {
    // The request needs the access token, so it is sent before the token is deleted.
    this.api.post('/api/auth/logout', {}).catch(() => {})
    this.clearSession()
    return { success: true }
  }

  /** Loads the user's record from the account server, and stores it in the session. */
  getProfile(): Promise<SessionResponse> {
    return withErrorLoggedAndRethrown('Get profile error:', async () => {
      const { body } = await this.unlessSignedOut(this.api.get<SessionResponse>('/api/user/profile'))
      if (!body.user) return body
      // The profile may lack some ways to sign in that earlier answers have named. So fields that are missing in the
      // profile keep their stored values.
      const user = { ...this.getUser(), ...body.user }
      this.saveUser(user)
      return { ...body, user }
    })
  }

  /**
   * Whether the user can stay signed in. True if the server accepts the access token or can't be reached. False if the
   * token is missing or refused, or expires within a minute.
   */
  async verifyToken(): Promise<boolean> {
    if (!this.getToken() || this.isTokenExpired()) return false
    try {
      const { body } = await this.api.post<{ valid?: unknown }>('/api/auth/verify', {})
      return body.valid === true
    } catch (error) {
      console.error('Token verification error:', error)
      return !isRefreshRejection(error)
    }
  }

  /**
   * Renews the session. False if this fails. If `getRefreshToken` still returns a token then, it can be tried again.
   * Otherwise, the user must sign in again.
   */
  async refreshToken(): Promise<SessionResponse | false> {
    if (!this.getRefreshToken()) return false
    try {
      return await this.api.refreshSession()
    } catch (error) {
      console.error('Token refresh error:', error)
      return false
    }
  }

  /** Completes a sign-in in Apple's own dialog: gets the session and the user, and stores both. */
  async exchangeNativeAppleSignIn(result: SignInResult): Promise<SessionResponse> {
    const { body } = await this.api.post<SessionResponse>('/api/auth/apple/native', {
      authorization_code: result.authorizationCode,
      identity_token: result.identityToken,
      user: result.user,
      email: result.email,
      given_name: result.givenName,
      family_name: result.familyName,
      redirect_uri: 'orvella://auth/callback',
      desktop: true,
    })
    return this.saveAuthResponse(body)
  }

  /** Stores the session and the user after a sign-in with Google or Apple. */
  saveAuthResponse(response: SessionResponse): SessionResponse {
    assertSessionOrUser(response)
    this.sessions.clearPageCopyForNextSignIn()
    this.saveSession(response.session)
    return this.saveUserWithProviders(response)
  }

  /**
   * Completes a sign-in with Google, with Apple or with the link in a confirmation mail: gets the session and the user,
   * and stores both.
   */
  handleOAuthCallback(given: SignInResult): Promise<SessionResponse> {
    return withErrorLoggedAndRethrown('OAuth callback error:', async () => {
      const result = { ...given, ...(given.callbackUrl && parseOAuthCallbackUrl(given.callbackUrl)) }
      if (result.error) throw new Error(result.error)

      if (result.session) {
        const user = typeof result.user === 'object' ? result.user : null
        const saved = this.saveAuthResponse({ ...result, user })
        if (saved.user) return saved
        if (result.session.access_token && result.session.refresh_token) return this.loadUserOrDeleteSession()
      }
      if (result.provider === 'apple' && result.authorizationCode && result.identityToken) {
        return this.exchangeNativeAppleSignIn(result)
      }
      if (result.accessToken && result.refreshToken) {
        this.sessions.clearPageCopyForNextSignIn()
        this.saveSession({ access_token: result.accessToken, refresh_token: result.refreshToken })
        return this.loadUserOrDeleteSession()
      }
      throw new Error('Missing tokens in OAuth callback')
    })
  }

  /** Sends a confirmation link to the new address. The address changes when the user opens the link. */
  changeEmail(email: string): Promise<unknown> {
    return withErrorLoggedAndRethrown('Change email error:', async () => {
      return (await this.api.post('/api/user/change-email', { email })).body
    })
  }

  changePassword(currentPassword: string, newPassword: string): Promise<unknown> {
    return withErrorLoggedAndRethrown('Change password error:', async () => {
      return (await this.api.post('/api/user/change-password', { currentPassword, newPassword })).body
    })
  }

  /** Adds a password for a user who has only signed in with Google or Apple so far. */
  addPassword(password: string): Promise<SessionResponse> {
    return withErrorLoggedAndRethrown('Add password error:', async () => {
      const fields = { password, refresh_token: this.getRefreshToken() }
      const { body } = await this.unlessSignedOut(
        this.api.post<SessionResponse>('/api/auth/add-password', fields),
      )
      this.saveSession(body.session)
      return this.saveUserWithProviders(body)
    })
  }

  deleteAccount(): Promise<{ success: true }> {
    return withErrorLoggedAndRethrown('Delete account error:', async () => {
      await this.unlessSignedOut(this.api.delete('/api/user/account'))
      this.clearSession()
      return { success: true }
    })
  }

  /** Awaits `step`. Throws if the user signs out in the meantime, so that the result isn't stored for the next user. */
  private unlessSignedOut<Result>(step: Promise<Result>): Promise<Result> {
    return createSignOutGuard(this.sessions)(step)
  }

  /** Loads the user of a new session. If this fails, the sign-in has failed, so the session is deleted. */
  private async loadUserOrDeleteSession(): Promise<SessionResponse> {
    const { sessionSignal } = this.sessions
    try {
      const profile = await this.getProfile()
      assertSessionOrUser(profile)
      return profile
    } catch (error) {
      if (!sessionSignal.aborted) this.clearSession()
      throw error
    }
  }

  /**
   * Stores the session and the user after a sign-in or sign-up by email. An answer without a session means that the
   * email address must be confirmed first.
   */
  private storeSignInIfConfirmed(response: SessionResponse): SessionResponse {
    assertSessionOrUser(response)
    const { session, user } = response
    if (!session?.refresh_token) return { ...response, user: null }
    this.sessions.clearPageCopyForNextSignIn()
    this.sessions.save({
      accessToken: session.access_token ?? null,
      refreshToken: session.refresh_token,
      ...(user && { user }),
    })
    return response
  }

  private saveUserWithProviders(response: SessionResponse): SessionResponse {
    if (!response.user) return response
    const user = withLinkedProviders(response.user, response.identities)
    this.saveUser(user)
    return { ...response, user }
  }
}

/** Throws unless the answer has a session or a user. */
function assertSessionOrUser(response: SessionResponse | null): asserts response {
  if (response?.session || response?.user) return
  throw new TypeError("The account server's answer has neither a session nor a user in it")
}

export const authService = new AuthService()
