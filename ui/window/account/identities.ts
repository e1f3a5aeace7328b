import type { AccountUser, Identity } from './accountUser'

type User = AccountUser | null | undefined

const distinct = (names: (string | null | undefined)[]) =>
  [...new Set(names.filter((name) => !!name))] as string[]

/** The ways in which a user can sign in: "email", "google", "apple". The server sends them in different fields. */
export function getProviders(user: User): string[] {
  const lists = [
    user?.linkedProviders,
    user?.providers,
    user?.app_metadata?.providers,
    user?.raw_app_meta_data?.providers,
  ]
  return distinct(lists.flatMap((list) => (Array.isArray(list) ? list : [])))
}

export function withLinkedProviders<U extends User>(user: U, identities: Identity[] | null | undefined): U {
  if (!user) return user
  const linked = (identities ?? []).map(({ provider }) => provider)
  return { ...user, linkedProviders: distinct([...getProviders(user), ...linked]) }
}

const hasEmailPasswordAuth = (user: User) => getProviders(user).includes('email')

const hasPassword = (user: User) =>
  user?.user_metadata?.has_password === true || user?.raw_user_meta_data?.has_password === true

/** Whether the user can sign in with Google or Apple. Some of these users can also sign in by email. */
export const isOAuthUser = (user: User) =>
  getProviders(user).some((name) => ['google', 'apple'].includes(name))

/** Whether the user has only signed in with Google or Apple so far, and can add a password. */
export const needsPasswordSetup = (user: User) =>
  isOAuthUser(user) && !hasPassword(user) && !hasEmailPasswordAuth(user)
