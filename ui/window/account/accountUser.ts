import { isObject, withStringFields } from '../../../shared/jsonObject'
import type { AccountUser as AccountRecord } from '../../../shared/bridge/application'

interface ProviderFields {
  provider?: string | null
  providers?: string[] | null
}

/** The account's record of a user, as far as the window reads it. */
export interface AccountUser extends AccountRecord {
  /** Set once the email address is verified. */
  email_confirmed_at?: string | null
  display_name?: string | null
  user_metadata?: {
    display_name?: string | null
    full_name?: string | null
    name?: string | null
    avatar_url?: string | null
    picture?: string | null
    has_password?: boolean
  } | null
  raw_user_meta_data?: { has_password?: boolean } | null
  app_metadata?: ProviderFields | null
  raw_app_meta_data?: ProviderFields | null
  providers?: string[] | null
  /** Every way to sign in that the server has named for this user; the window's own field. */
  linkedProviders?: string[]
}

/** A user whose names can be drawn, whatever the account or the provider of a sign-in has put there. */
export function readableUser(user: AccountUser): AccountUser {
  const { user_metadata: profile, ...others } = withStringFields(user, ['email', 'display_name'])
  if (!isObject(profile)) return others
  const names = ['display_name', 'full_name', 'name', 'avatar_url', 'picture'] as const
  return { ...others, user_metadata: withStringFields(profile, names) }
}

/** A way to sign in that is linked to an account. */
export interface Identity {
  provider?: string | null
}

/** What the account server answers to a sign-in or a renewal. */
export interface SessionResponse {
  session?: { access_token?: string | null; refresh_token?: string | null } | null
  user?: AccountUser | null
  identities?: Identity[] | null
}
