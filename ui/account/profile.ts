import type { AccountUser } from '../window/account/accountUser'

/** The signed-in user's name. If the account has none, it is the first part of the email address, or `otherwise`. */
export function signedInName(user: AccountUser | null, otherwise = 'User'): string {
  const profile = user?.user_metadata
  return profile?.full_name || profile?.name || user?.display_name || user?.email?.split('@')[0] || otherwise
}

/** The user's name on the account screen. Unlike `signedInName`, it never uses the email address. */
export function accountName(user: AccountUser): string {
  const profile = user.user_metadata
  return profile?.display_name || profile?.full_name || profile?.name || 'User'
}
