import { isObject, withFieldsAsStrings } from '../../../shared/jsonObject'
import type { AccountUser as AccountRecord } from '../../../shared/bridge/account'

interface ProviderFields {
  provider?: string | null
  providers?: string[] | null
}

/** The fields of the account's user record that the window needs. */
export interface AccountUser extends AccountRecord {
  /** The time at which the user confirmed the email address. Missing or null until then. */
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
  /** The window adds this field. It collects all ways to sign in from the different fields of the server's answer. */
  linkedProviders?: string[]
}

/**
 * Makes sure that the user's names and addresses are strings or missing, because the account server or a sign-in
 * provider may send other types.
 */
export function withoutInvalidNamesAndAddresses(user: AccountUser): AccountUser {
  const { user_metadata: profile, ...others } = withFieldsAsStrings(user, ['email', 'display_name'])
  if (!isObject(profile)) return others
  const names = ['display_name', 'full_name', 'name', 'avatar_url', 'picture'] as const
  return { ...others, user_metadata: withFieldsAsStrings(profile, names) }
}

/** A way to sign in that is linked to an account. */
export interface Identity {
  provider?: string | null
}

/** The account server's answer to requests about the user, such as a sign-in or the renewal of the session. */
export interface SessionResponse {
  session?: { access_token?: string | null; refresh_token?: string | null } | null
  user?: AccountUser | null
  identities?: Identity[] | null
}
