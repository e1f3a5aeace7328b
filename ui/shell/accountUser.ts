import type { AccountUser as AccountRecord } from '../../shared/bridge/application'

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
}
