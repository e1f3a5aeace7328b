/*
 * Holds the window's sign-in state as an easy-peasy slice. The actions only assign values, and
 * make no requests themselves. Callers therefore have to report the user, the progress and the
 * error separately.
 */
import { action, computed, type Action, type Computed } from 'easy-peasy'
import type { AccountUser } from '../accountUser'

export interface Auth {
  user: AccountUser | null
  isAuthenticated: boolean
  isLoading: boolean
  /** Of the last sign-in or sign-up. */
  error: string | null
  /** False until it is known whether somebody is signed in. */
  hasResolvedSession: boolean
  isEmailVerified: Computed<Auth, boolean>
  setUser: Action<Auth, AccountUser | null>
  setLoading: Action<Auth, boolean>
  setError: Action<Auth, string | null>
  setResolvedSession: Action<Auth, unknown>
  clearError: Action<Auth>
}

export const auth = (): Auth => ({
  user: null,
  isAuthenticated: false,
  isLoading: false,
  error: null,
  hasResolvedSession: false,
  isEmailVerified: computed(({ user }) => user?.email_confirmed_at != null),

  setUser: action((state, user) => {
    // Sets both fields in one action, so that `isAuthenticated` follows `user`: null gives false.
    state.user = user
    state.isAuthenticated = user !== null
  }),
  setLoading: action((state, isLoading) => {
    state.isLoading = isLoading
  }),
  setError: action((state, error) => {
    state.error = error
  }),
  setResolvedSession: action((state, isResolved) => {
    // Accepts a value of whatever type and keeps only its truthiness, so null or undefined becomes
    // false.
    state.hasResolvedSession = Boolean(isResolved)
  }),
  clearError: action((state) => {
    state.error = null
  }),
})
