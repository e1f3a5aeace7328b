import { ProfilePicture } from './ProfilePicture'
import { useStoreState } from '../appStore'
import { displayNameOrWholeEmail, initialsOf } from './displayName'
import styles from './UserAvatar.module.css'

interface UserAvatarProps {
  onClick(): void
  /** The size of the picture in pixels. */
  size?: number
}

/** A button with the user's picture and name, or with "Sign In / Register" if nobody is signed in. */
export function UserAvatar({ onClick, size = 36 }: UserAvatarProps) {
  const user = useStoreState((state) => state.auth.user)
  return (
    <button type="button" className={styles.row} onClick={onClick}>
      <ProfilePicture user={user} initials={initialsOf(user)} size={size} />
      <span className={styles.name}>{user ? displayNameOrWholeEmail(user) : 'Sign In / Register'}</span>
    </button>
  )
}
