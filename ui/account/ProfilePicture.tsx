import { useState } from 'react'
import { User } from 'lucide-react'
import type { AccountUser } from '../window/account/accountUser'
import styles from './ProfilePicture.module.css'

interface ProfilePictureProps {
  user: AccountUser | null
  /**
   * Shown if the user has no photo, or if the photo can't be loaded. If nobody is signed in, an icon is shown instead.
   */
  initials: string
  /** The width and height in pixels. */
  size: number
  /** The text for screen readers. Not needed if the user's name is shown beside the picture. */
  alt?: string
}

export function ProfilePicture({ user, initials, size, alt = '' }: ProfilePictureProps) {
  const [failedPhoto, setFailedPhoto] = useState<string | null>(null)
  const photo = user?.user_metadata?.avatar_url || user?.user_metadata?.picture
  return (
    <span
      className={styles.picture}
      style={{ width: size, height: size, fontSize: size * 0.4 }}
      aria-hidden={alt ? undefined : true}
    >
      {photo && photo !== failedPhoto ? (
        <img src={photo} alt={alt} referrerPolicy="no-referrer" onError={() => setFailedPhoto(photo)} />
      ) : user ? (
        initials
      ) : (
        <User size={size * 0.5} />
      )}
    </span>
  )
}
