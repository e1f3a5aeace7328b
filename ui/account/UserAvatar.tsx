import type { AccountUser } from '../window/account/accountUser'
import { ProfilePicture } from './ProfilePicture'
import { useStoreState } from '../appStore'
import styles from './UserAvatar.module.css'

interface UserAvatarProps {
  onClick(): void
  /** The size of the picture in pixels. */
  size?: number
}

/** A button with the user's picture and name, or with "Sign In / Register" if nobody is signed in. */
export function UserAvatar({ onClick, size = 36 }: UserAvatarProps) {
  const user = useStoreState((state) => state.auth.user)
  const profile = user?.user_metadata
  const name = profile?.full_name || profile?.name || user?.display_name || user?.email || 'Account'
  return (
    <button type="button" className={styles.row} onClick={onClick}>
      <ProfilePicture user={user} initials={initialsOf(user)} size={size} />
      <span className={styles.name}>{user ? name : 'Sign In / Register'}</span>
    </button>
  )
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
