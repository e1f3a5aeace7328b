import type { AccountUser } from '../window/account/accountUser'

/** The user's name. If the account has none, the first part of the email address, or `otherwise`. */
export function displayNameOrEmail(user: AccountUser | null, otherwise = 'User'): string {
  const profile = user?.user_metadata
  return profile?.full_name || profile?.name || user?.display_name || user?.email?.split('@')[0] || otherwise
}

/** The user's name on the account screen. Unlike `displayNameOrEmail`, it never uses the email address. */
export function displayNameWithoutEmail(user: AccountUser): string {
  const profile = user.user_metadata
  return profile?.display_name || profile?.full_name || profile?.name || 'User'
}
