/*
 * Renders a button with an avatar and a label, both taken from the store's sign-in state. The
 * avatar falls back from the photo to the initials, and to a plain icon if nobody is signed in.
 */
import { useState } from 'react'
import { User } from 'lucide-react'
import type { AccountUser } from './accountUser'
import { useStoreState } from './store/appStore'
import styles from './UserAvatar.module.css'

interface UserAvatarProps {
  onClick(): void
  /** Of the picture, in pixels. */
  size?: number
}

/** Who is signed in, or the way to sign in. */
export function UserAvatar({ onClick, size = 36 }: UserAvatarProps) {
  const { user, isAuthenticated } = useStoreState((state) => state.auth)
  // Holds the address that failed rather than a flag, so a different photo still gets its own
  // attempt.
  const [failedPhoto, setFailedPhoto] = useState<string | null>(null)
  const profile = user?.user_metadata
  const photo = profile?.avatar_url || profile?.picture
  const name = profile?.full_name || profile?.name || user?.display_name || user?.email || 'Account'

  return (
    <button type="button" className={styles.row} onClick={onClick}>
      <span className={styles.avatar} style={{ width: size, height: size, fontSize: size * 0.4 }} aria-hidden>
        {photo && photo !== failedPhoto ? (
          <img src={photo} alt="" referrerPolicy="no-referrer" onError={() => setFailedPhoto(photo)} />
        ) : isAuthenticated ? (
          initialsOf(user)
        ) : (
          <User size={size * 0.5} />
        )}
      </span>
      <span className={styles.name}>{isAuthenticated ? name : 'Sign In / Register'}</span>
    </button>
  )
}

/**
 * "Anna Maria Berg" gives "AB", "Anna" gives "A", and without a name the email's first character
 * is used, or "?" if that is missing too. Spreading a word splits it by code points, so an emoji
 * isn't cut in half.
 */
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
