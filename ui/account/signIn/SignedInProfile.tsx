/*
 * Shows the picture, name and email address of the user in the store, with a button to sign out.
 * `AuthScreen` renders it while `isAuthenticated` is set, so the store's state, not this
 * component, decides when it disappears.
 */
import toast from 'react-hot-toast'
import { Button } from '../../parts/Button'
import { useStoreActions, useStoreState } from '../../appStore'
import { displayNameOrEmailPrefix, initialsOf } from '../displayName'
import { ProfilePicture } from '../ProfilePicture'
import { AuthLayout } from './AuthLayout'
import styles from './AuthScreen.module.css'

/** What the sign-in screen shows to a user who is signed in. */
export function SignedInProfile() {
  const { user, isLoading } = useStoreState((state) => state.auth)
  const logout = useStoreActions((actions) => actions.auth.logout)
  const signOut = async () => {
    try {
      // The toast appears only once `logout` has resolved. If it rejects, the error goes to the
      // console and the success text is skipped.
      await logout()
      toast.success('Signed out successfully')
    } catch (error) {
      console.error('Logout error:', error)
    }
  }
  return (
    <AuthLayout title="Profile" subtitle="Manage your account settings and sign out.">
      <div className={styles.profile}>
        <ProfilePicture user={user} initials={initialsOf(user)} size={88} alt="Profile" />
        <strong>{displayNameOrEmailPrefix(user)}</strong>
        <span>{user?.email}</span>
      </div>
      <Button busy={isLoading} onClick={signOut}>
        {isLoading ? 'Signing out...' : 'Sign Out'}
      </Button>
    </AuthLayout>
  )
}
