import type { AccountUser } from '../window/account/accountUser'

const nameOf = (user: AccountUser | null) =>
  user?.user_metadata?.full_name || user?.user_metadata?.name || user?.display_name

/** The user's name. If the account has none, the first part of the email address, or `otherwise`. */
export const displayNameOrEmailPrefix = (user: AccountUser | null, otherwise = 'User'): string =>
  nameOf(user) || user?.email?.split('@')[0] || otherwise

/** The user's name. If the account has none, the whole email address. */
export const displayNameOrWholeEmail = (user: AccountUser): string => nameOf(user) || user.email || 'Account'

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
