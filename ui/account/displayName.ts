import type { AccountUser } from '../window/account/accountUser'

/** The user's name. If the account has none, the first part of the email address, or `otherwise`. */
export function displayNameOrEmailPrefix(user: AccountUser | null, otherwise = 'User'): string {
  const profile = user?.user_metadata
  return profile?.full_name || profile?.name || user?.display_name || user?.email?.split('@')[0] || otherwise
}

/** The user's name on the account screen. Unlike `displayNameOrEmailPrefix`, it never uses the email address. */
export function displayNameOrUser(user: AccountUser): string {
  const profile = user.user_metadata
  return profile?.display_name || profile?.full_name || profile?.name || 'User'
}

/** The user's name in the sidebar. If the account has none, the whole email address. */
export function displayNameOrWholeEmail(user: AccountUser): string {
  const profile = user.user_metadata
  return profile?.full_name || profile?.name || user.display_name || user.email || 'Account'
}

export function initialsOf(user: AccountUser | null): string {
  const profile = user?.user_metadata
  const name = [profile?.full_name, profile?.name, user?.display_name].find((text) => text?.trim())
  const words = name?.trim().split(/\s+/) ?? []
  const letters = words.length > 1 ? [words[0], words.at(-1)] : [words[0] ?? user?.email]
  return (
    letters
      .map((word) => [...(word ?? '')][0] ?? '')
      .join('')
      .toUpperCase() || '?'
  )
}
