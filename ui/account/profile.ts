import type { AccountUser } from '../window/account/accountUser'

/** What the sign-in screen and onboarding call somebody who is signed in. */
export function signedInName(user: AccountUser | null, otherwise = 'User'): string {
  const profile = user?.user_metadata
  return profile?.full_name || profile?.name || user?.display_name || user?.email?.split('@')[0] || otherwise
}

/** The account screen goes by the profile alone. */
export function accountName(user: AccountUser): string {
  const profile = user.user_metadata
  return profile?.display_name || profile?.full_name || profile?.name || 'User'
}
