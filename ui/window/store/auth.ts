import { action, thunk, type Action, type Actions, type Thunk } from 'easy-peasy'
import { authService } from '../account/authService'
import { isDifferentUser, syncSessionToMain } from '../account/hostSession'
import { sessionStore } from '../account/sessionStore'
import type { SignInResult } from '../account/signInCallback'
import { readableUser, type AccountUser, type SessionResponse } from '../account/accountUser'
import { signInMessage } from '../toUserMessage'
import type { StoreModel } from './storeModel'

type Operation<Payload, Result> = Thunk<Auth, Payload, undefined, StoreModel, Promise<Result>>

export interface Auth {
  user: AccountUser | null
  isAuthenticated: boolean
  isLoading: boolean
  /** Of the last sign-in or sign-up. */
  error: string | null
  /** False until it is known whether somebody is signed in. */
  hasResolvedSession: boolean
  setUser: Action<Auth, AccountUser | null>
  setLoading: Action<Auth, boolean>
  setError: Action<Auth, string | null>
  setResolvedSession: Action<Auth, unknown>
  clearError: Action<Auth>

  signup: Operation<{ email: string; password: string; displayName?: string }, SessionResponse>
  login: Operation<{ email: string; password: string }, SessionResponse>
  /** Completes a sign-in with Google or Apple. */
  handleOAuthCallback: Operation<SignInResult, SessionResponse>
  logout: Operation<void, void>
  /** Once the session is gone: nothing of its user stays behind, neither here nor on the host. */
  forgetUser: Operation<void, void>
  /** The session check at start. */
  loadUser: Operation<void, void>
  /** Gives the host the access token that is good now. */
  resyncHostSession: Operation<void, void>
}

/** Whose collections the window holds is decided before the user's name is shown. */
async function adopt(
  user: AccountUser,
  previousId: unknown,
  { auth, userCollections, tvManagement }: Actions<StoreModel>,
): Promise<void> {
  if (isDifferentUser(previousId, user.id)) userCollections.resetState()
  if (await tellHost(user, tvManagement.loadSelectedTVs)) auth.setUser(user)
}

/** The host may ask the account server first. False when somebody has signed in or out meanwhile: that counts. */
async function tellHost(user: AccountUser | null, loadTvs: () => unknown): Promise<boolean> {
  const { signIn } = sessionStore
  await syncSessionToMain(user, loadTvs)
  return !signIn.aborted
}

/** A sign-in by whatever road. Its failure stays readable for the sign-in screen. */
function signIn<Payload>(
  fallback: string,
  ask: (payload: Payload) => Promise<SessionResponse>,
): Operation<Payload, SessionResponse> {
  return thunk<Auth, Payload, undefined, StoreModel, Promise<SessionResponse>>(
    async (actions, payload, { getState, getStoreActions }) => {
      const previousId = getState().user?.id
      actions.setLoading(true)
      actions.setResolvedSession(false)
      actions.clearError()
      try {
        const response = await ask(payload)
        if (response.user) await adopt(response.user, previousId, getStoreActions())
        return response
      } catch (error) {
        // It may have got as far as to replace the tokens of whoever was signed in.
        if (previousId && !authService.getUser()) await actions.forgetUser()
        actions.setError(signInMessage(error, fallback))
        throw error
      } finally {
        actions.setResolvedSession(true)
        actions.setLoading(false)
      }
    },
  )
}

async function fetchProfile(): Promise<SessionResponse | null> {
  try {
    return await authService.getProfile()
  } catch (error) {
    console.error('Could not fetch profile while restoring session:', error)
    return null
  }
}

export const auth = (): Auth => ({
  user: null,
  isAuthenticated: false,
  isLoading: false,
  error: null,
  hasResolvedSession: false,

  setUser: action((state, user) => {
    state.user = user && readableUser(user)
    state.isAuthenticated = user !== null
  }),
  setLoading: action((state, isLoading) => {
    state.isLoading = isLoading
  }),
  setError: action((state, error) => {
    state.error = error
  }),
  setResolvedSession: action((state, isResolved) => {
    state.hasResolvedSession = Boolean(isResolved)
  }),
  clearError: action((state) => {
    state.error = null
  }),

  signup: signIn('Signup failed', ({ email, password, displayName }) =>
    authService.signup(email, password, displayName),
  ),
  login: signIn('Login failed', ({ email, password }) => authService.login(email, password)),
  handleOAuthCallback: signIn('OAuth failed', (result) => authService.handleOAuthCallback(result)),

  logout: thunk(async (actions) => {
    actions.setLoading(true)
    actions.setResolvedSession(false)
    await authService.logout()
    await actions.forgetUser()
    actions.setResolvedSession(true)
    actions.setLoading(false)
  }),

  forgetUser: thunk(async (actions, _, { getStoreActions }) => {
    const { userCollections, tvManagement } = getStoreActions()
    if (!(await tellHost(null, tvManagement.loadSelectedTVs))) return
    actions.setUser(null)
    userCollections.resetState()
  }),

  loadUser: thunk(async (actions, _, { getState, getStoreActions }) => {
    const { userCollections, tvManagement } = getStoreActions()
    const adoptUser = (user: AccountUser) => adopt(user, getState().user?.id, getStoreActions())

    actions.setLoading(true)
    actions.setResolvedSession(false)
    try {
      if (!authService.getToken()) return await actions.forgetUser()
      const stored = authService.getUser()
      // Whoever was signed in sees that at once. The host, too, asks the server before it answers.
      if (stored) {
        if (isDifferentUser(getState().user?.id, stored.id)) userCollections.resetState()
        actions.setUser(stored)
      }
      const isHostToldNow = stored !== null && !authService.isTokenExpired()
      const [isGood] = await Promise.all([
        authService.verifyToken(),
        isHostToldNow && syncSessionToMain(stored, tvManagement.loadSelectedTVs),
      ])

      if (isGood) {
        const profile = stored ? null : await fetchProfile()
        if (profile?.user) await adoptUser(profile.user)
        return
      }
      const renewed = await authService.refreshToken()
      const user = renewed && (renewed.user ?? stored)
      if (user) await adoptUser(user)
      else if (authService.getToken() && authService.getRefreshToken() && authService.getUser()) {
        console.log('Session refresh did not complete; keeping the stored session for retry.')
      } else await actions.forgetUser()
    } catch (error) {
      console.error('Load user error:', error)
      await actions.forgetUser()
    } finally {
      actions.setResolvedSession(true)
      actions.setLoading(false)
    }
  }),

  resyncHostSession: thunk(async (_, __, { getState, getStoreActions }) => {
    const { user } = getState()
    if (!user?.id) return
    const { loadSelectedTVs } = getStoreActions().tvManagement
    await syncSessionToMain(user, loadSelectedTVs)
    // The host has read the account meanwhile, with the TVs of the user's other computers.
    await loadSelectedTVs()
  }),
})
