import { accountServerOrigin } from './accountServer'
import type { AccountUser, SessionResponse } from './accountUser'
import { apiClient, type ApiClient } from './apiClient'
import { forThisSignIn } from './forThisSignIn'
import { withIdentityMetadata } from './identities'
import { logged } from './logged'
import { sessionStore, type SessionStore } from './sessionStore'
import { isRefreshRejection } from './sessionRefresher'
import { parseOAuthCallbackUrl, type SignInResult } from './signInCallback'
import { getTokenExpiry } from './tokenExpiry'

type Tokens = NonNullable<SessionResponse['session']>

/** Sign-up, sign-in, sign-out and everything that a user changes about the account itself. */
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

  saveSession(session: Tokens | null | undefined): void {
    if (!session) return
    const { access_token: accessToken, refresh_token: refreshToken } = session
    this.sessions.save({ ...(accessToken && { accessToken }), ...(refreshToken && { refreshToken }) })
  }

  clearSession(): void {
    this.sessions.clear()
  }

  getTokenExpiry(token = this.getToken()): number | null {
    return getTokenExpiry(token)
  }

  /** A token that doesn't say when it ends counts as good: the server will tell. */
  isTokenExpired(margin = 60_000): boolean {
    const expiry = this.getTokenExpiry()
    return expiry !== null && expiry - margin <= Date.now()
  }

  signup(email: string, password: string, displayName?: string): Promise<SessionResponse> {
    return logged('Signup error:', async () => {
      const { body } = await this.api.post<SessionResponse>('/api/auth/signup', {
        email,
        password,
        emailRedirectTo: `${accountServerOrigin()}/api/auth/email-verification-callback/desktop`,
        ...(displayName && { display_name: displayName }),
      })
      return this.keepSignIn(body)
    })
  }

  login(email: string, password: string): Promise<SessionResponse> {
    return logged('Login error:', async () => {
      const { body } = await this.api.post<SessionResponse>('/api/auth/login', { email, password })
      return this.keepSignIn(body)
    })
  }

  /** The user is signed out here whatever the server says, and doesn't wait for it. */
  async logout(): Promise<{ success: true }> {
    // Takes the token along before it is gone.
    this.api.post('/api/auth/logout', {}).catch(() => {})
    this.clearSession()
    return { success: true }
  }

  getProfile(): Promise<SessionResponse> {
    return logged('Get profile error:', async () => {
      const { body } = await this.still(this.api.get<SessionResponse>('/api/user/profile'))
      if (!body.user) return body
      // The profile doesn't name each way to sign in that an earlier answer has named.
      const user = { ...this.getUser(), ...body.user }
      this.saveUser(user)
      return { ...body, user }
    })
  }

  /** Without a network a user stays signed in. */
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

  async refreshToken(): Promise<SessionResponse | false> {
    if (!this.getRefreshToken()) return false
    try {
      return await this.api.refreshSession()
    } catch (error) {
      console.error('Token refresh error:', error)
      return false
    }
  }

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

  /** Keeps the session and the user of a completed sign-in. */
  saveAuthResponse(response: SessionResponse): SessionResponse {
    requireSignIn(response)
    this.sessions.begin()
    this.saveSession(response.session)
    return this.saveLinkedUser(response)
  }

  /** Turns what a sign-in with Google or Apple has come back as into a session. */
  handleOAuthCallback(payload: SignInResult | string, refreshToken?: string): Promise<SessionResponse> {
    return logged('OAuth callback error:', async () => {
      const given: SignInResult =
        typeof payload === 'string' ? { accessToken: payload, refreshToken } : payload
      const result = { ...given, ...(given.callbackUrl && parseOAuthCallbackUrl(given.callbackUrl)) }
      if (result.error) throw new Error(result.error)

      if (result.session) {
        const user = typeof result.user === 'object' ? result.user : null
        const saved = this.saveAuthResponse({ ...result, user })
        if (saved.user) return saved
        if (result.session.access_token && result.session.refresh_token) return this.askWhoItIs()
      }
      if (result.provider === 'apple' && result.authorizationCode && result.identityToken) {
        return this.exchangeNativeAppleSignIn(result)
      }
      if (result.accessToken && result.refreshToken) {
        this.sessions.begin()
        this.saveSession({ access_token: result.accessToken, refresh_token: result.refreshToken })
        return this.askWhoItIs()
      }
      throw new Error('Missing tokens in OAuth callback')
    })
  }

  /** Has a confirmation link sent to the new address, which counts once it has been opened. */
  changeEmail(email: string): Promise<unknown> {
    return logged('Change email error:', async () => {
      return (await this.api.post('/api/user/change-email', { email })).body
    })
  }

  changePassword(currentPassword: string, newPassword: string): Promise<unknown> {
    return logged('Change password error:', async () => {
      return (await this.api.post('/api/user/change-password', { currentPassword, newPassword })).body
    })
  }

  /** For somebody who signs in with Google or Apple so far. */
  addPassword(password: string): Promise<SessionResponse> {
    return logged('Add password error:', async () => {
      const fields = { password, refresh_token: this.getRefreshToken() }
      const { body } = await this.still(this.api.post<SessionResponse>('/api/auth/add-password', fields))
      this.saveSession(body.session)
      return this.saveLinkedUser(body)
    })
  }

  deleteAccount(): Promise<{ success: true }> {
    return logged('Delete account error:', async () => {
      await this.still(this.api.delete('/api/user/account'))
      this.clearSession()
      return { success: true }
    })
  }

  /** What comes for one user must not be kept as the next one's. */
  private still<Result>(step: Promise<Result>): Promise<Result> {
    return forThisSignIn(this.sessions)(step)
  }

  /** Without its user a sign-in has failed, and leaves nothing that the next start would take for one. */
  private async askWhoItIs(): Promise<SessionResponse> {
    const { signIn } = this.sessions
    try {
      const profile = await this.getProfile()
      requireSignIn(profile)
      return profile
    } catch (error) {
      if (!signIn.aborted) this.clearSession()
      throw error
    }
  }

  /** Without a session the account waits for the confirmation of its email address: nobody is signed in. */
  private keepSignIn(response: SessionResponse): SessionResponse {
    requireSignIn(response)
    const { session, user } = response
    if (!session?.refresh_token) return { ...response, user: null }
    this.sessions.begin()
    this.sessions.save({
      accessToken: session.access_token ?? null,
      refreshToken: session.refresh_token,
      ...(user && { user }),
    })
    return response
  }

  private saveLinkedUser(response: SessionResponse): SessionResponse {
    if (!response.user) return response
    const user = withIdentityMetadata(response.user, response.identities)
    this.saveUser(user)
    return { ...response, user }
  }
}

/** Whatever else the server answers, nobody is signed in by it. */
function requireSignIn(response: SessionResponse | null): asserts response {
  if (response?.session || response?.user) return
  throw new TypeError("The account server's answer has neither a session nor a user in it")
}

export const authService = new AuthService()
