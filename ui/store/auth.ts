import { action, thunk, type Action, type Actions, type Thunk } from 'easy-peasy'
import { authService } from '../window/account/authService'
import { hasUserSignedInOrSwitched, syncSessionToHost } from '../window/account/hostSession'
import { sessionStore } from '../window/account/sessionStore'
import type { SignInResult } from '../window/account/signInCallback'
import {
  withoutInvalidNamesAndAddresses,
  type AccountUser,
  type SessionResponse,
} from '../window/account/accountUser'
import { signInErrorMessage } from '../window/toUserMessage'
import type { StoreModel } from '../storeModel'

type Operation<Payload, Result> = Thunk<Auth, Payload, undefined, StoreModel, Promise<Result>>

export interface Auth {
  user: AccountUser | null
  /** The user whose session the account has ended, although the user hasn't signed out. Otherwise null. */
  endedUser: AccountUser | null
  isAuthenticated: boolean
  isLoading: boolean
  /** The error of the last sign-in or sign-up. */
  error: string | null
  /**
   * True once it is known whether somebody is signed in. False at the start of the application, and during a sign-in or
   * sign-out.
   */
  hasResolvedSession: boolean
  setUser: Action<Auth, AccountUser | null>
  setEndedUser: Action<Auth, AccountUser>
  setLoading: Action<Auth, boolean>
  setError: Action<Auth, string | null>
  setResolvedSession: Action<Auth, unknown>
  clearError: Action<Auth>

  /** Creates an account and signs the user in. `user` is null if the email address must be confirmed first. */
  signup: Operation<{ email: string; password: string; displayName?: string }, SessionResponse>
  login: Operation<{ email: string; password: string }, SessionResponse>
  /** Completes a sign-in with Google or Apple. */
  handleOAuthCallback: Operation<SignInResult, SessionResponse>
  logout: Operation<void, void>
  /**
   * Removes the user and the user's collections from the window, and tells the host that nobody is signed in. Called
   * after a sign-out, for example.
   */
  forgetUser: Operation<void, void>
  /**
   * Call when the account has ended the session, although the user hasn't signed out. The host continues to run the
   * user's automations until somebody signs out or another user signs in.
   */
  endSession: Operation<void, void>
  /** Reads the user's record again, for example after the user has confirmed an email address. */
  reloadUser: Operation<void, void>
  /** Restores the stored user's session at the start, and checks whether it is still valid. */
  loadUser: Operation<void, void>
  /** Passes the current access token on to the host. */
  resyncHostSession: Operation<void, void>
}

/**
 * Tells the host who has just signed in, and shows the user in the window. The previous user's collections are removed
 * first, so that they never appear under the new user's name.
 */
async function tellHostAndShowUser(
  user: AccountUser,
  previousId: unknown,
  { auth, userCollections, tvManagement }: Actions<StoreModel>,
): Promise<void> {
  if (hasUserSignedInOrSwitched(previousId, user.id)) userCollections.resetState()
  if (await tellHost(user, tvManagement.loadSelectedTVs)) auth.setUser(user)
}

/** Tells the host who is signed in. Returns false if somebody has signed in or out before the host has answered. */
async function tellHost(user: AccountUser | null, loadTvs: () => unknown): Promise<boolean> {
  const { sessionSignal } = sessionStore
  await syncSessionToHost(user, loadTvs)
  return !sessionSignal.aborted
}

/**
 * How long the start waits for the account server to check the stored session, in milliseconds. Automations aren't
 * listed and collections aren't loaded before that.
 */
const longestCheckMs = 3000

/** The sign-in, sign-out or check of the stored session that was begun last. */
let latestChange: object | null = null

/**
 * Runs a sign-in, a sign-out or the check of the stored session. If several of them run, the session counts as
 * unresolved until the latest has ended, so that no collections are loaded before the user is known.
 */
async function whileUnresolved<Result>(
  { setLoading, setResolvedSession }: Actions<Auth>,
  change: () => Promise<Result>,
): Promise<Result> {
  const own = (latestChange = {})
  setLoading(true)
  setResolvedSession(false)
  try {
    return await change()
  } finally {
    if (latestChange === own) {
      setResolvedSession(true)
      setLoading(false)
    }
  }
}

/**
 * Creates the store's action for a sign-up or for one way to sign in. `ask` sends the request. If it fails, the store's
 * `error` gets a message for the sign-in screen.
 */
function createSignInThunk<Payload>(
  fallback: string,
  ask: (payload: Payload) => Promise<SessionResponse>,
): Operation<Payload, SessionResponse> {
  return thunk<Auth, Payload, undefined, StoreModel, Promise<SessionResponse>>(
    (actions, payload, { getState, getStoreActions }) =>
      whileUnresolved(actions, async () => {
        const previousId = getState().user?.id
        actions.clearError()
        try {
          const response = await ask(payload)
          if (response.user) await tellHostAndShowUser(response.user, previousId, getStoreActions())
          return response
        } catch (error) {
          // The failed sign-in may already have replaced the previous user's tokens. If so, the previous user must be
          // signed out completely.
          if (previousId && !authService.getUser()) await actions.forgetUser()
          actions.setError(signInErrorMessage(error, fallback))
          throw error
        }
      }),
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

export const createAuthState = (): Auth => ({
  user: null,
  endedUser: null,
  isAuthenticated: false,
  isLoading: false,
  error: null,
  hasResolvedSession: false,

  setUser: action((state, user) => {
    state.user = user && withoutInvalidNamesAndAddresses(user)
    state.endedUser = null
    state.isAuthenticated = user !== null
  }),
  setEndedUser: action((state, user) => {
    state.user = null
    state.endedUser = user
    state.isAuthenticated = false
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

  signup: createSignInThunk('Signup failed', ({ email, password, displayName }) =>
    authService.signup(email, password, displayName),
  ),
  login: createSignInThunk('Login failed', ({ email, password }) => authService.login(email, password)),
  handleOAuthCallback: createSignInThunk('OAuth failed', (result) => authService.handleOAuthCallback(result)),

  logout: thunk((actions) =>
    whileUnresolved(actions, async () => {
      await authService.logout()
      await actions.forgetUser()
    }),
  ),

  forgetUser: thunk(async (actions, _, { getStoreActions }) => {
    const { userCollections, tvManagement } = getStoreActions()
    if (!(await tellHost(null, tvManagement.loadSelectedTVs))) return
    actions.setUser(null)
    userCollections.resetState()
  }),

  endSession: thunk(async (actions, _, { getStoreActions }) => {
    const { userCollections, tvManagement } = getStoreActions()
    const user = authService.getUser()
    if (!user) return actions.forgetUser()
    actions.setEndedUser(user)
    userCollections.resetState()
    await tellHost(user, tvManagement.loadSelectedTVs)
  }),

  reloadUser: thunk(async (actions, _, { getState }) => {
    const { sessionSignal } = sessionStore
    const answer = await authService.getProfile().catch(() => null)
    const user = answer?.user && withoutInvalidNamesAndAddresses(answer.user)
    const isChanged = JSON.stringify(user) !== JSON.stringify(getState().user)
    if (user && isChanged && !sessionSignal.aborted) actions.setUser(user)
  }),

  loadUser: thunk((actions, _, { getState, getStoreActions }) =>
    whileUnresolved(actions, async () => {
      const { userCollections, tvManagement } = getStoreActions()
      const adoptUser = (user: AccountUser) =>
        tellHostAndShowUser(user, getState().user?.id, getStoreActions())
      const { sessionSignal } = sessionStore
      try {
        if (!authService.getToken()) return await actions.endSession()
        const stored = authService.getUser()
        // The stored user is shown at once, without waiting for the host or the server.
        if (stored) {
          if (hasUserSignedInOrSwitched(getState().user?.id, stored.id)) userCollections.resetState()
          actions.setUser(stored)
          userCollections.showLibrary(stored.id).catch(() => {})
        }
        // If the server takes too long, the stored user stays signed in. The server's late answer still counts:
        // `apiClient` stores the new tokens, or reports that the session has ended. Without a stored user, only the
        // server knows who is signed in, so there is no time limit.
        const unlessLate = <Answer>(answer: Promise<Answer>, assumed: Answer): Promise<Answer> => {
          const assumedLater = new Promise<Answer>((resolve) =>
            setTimeout(() => resolve(assumed), longestCheckMs),
          )
          return stored ? Promise.race([answer, assumedLater]) : answer
        }
        const isHostToldNow = stored !== null && !authService.isTokenExpired()
        const [isGood] = await Promise.all([
          unlessLate(authService.verifyToken(), true),
          isHostToldNow && syncSessionToHost(stored, tvManagement.loadSelectedTVs),
        ])
        // If the user has signed out meanwhile, the stored session may be the next user's.
        if (sessionSignal.aborted) return

        if (isGood) {
          const profile = stored ? null : await fetchProfile()
          if (profile?.user) await adoptUser(profile.user)
          return
        }
        const renewed = await unlessLate(authService.refreshToken(), false)
        const user = renewed && (renewed.user ?? stored)
        if (user) await adoptUser(user)
        else if (authService.getToken() && authService.getRefreshToken() && authService.getUser()) {
          console.log('Session refresh did not complete; keeping the stored session for retry.')
        } else await actions.endSession()
      } catch (error) {
        console.error('Load user error:', error)
        await actions.forgetUser()
      }
    }),
  ),

  resyncHostSession: thunk(async (_, __, { getState, getStoreActions }) => {
    const { user } = getState()
    if (!user?.id) return
    const { loadSelectedTVs } = getStoreActions().tvManagement
    await syncSessionToHost(user, loadSelectedTVs)
    // Loads the TVs again: the host may have found TVs in the account that were added on the user's other computers.
    await loadSelectedTVs()
  }),
})
