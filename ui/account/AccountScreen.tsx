/*
 * Shows the account page for the user in the store, or an invitation to sign in when there is
 * none. `AccountScreen` makes that choice and hands the user down, so `Account` never deals with a
 * missing one. From there, changes of email and password lead to other routes, while logout and
 * deletion first set `question`, which opens a confirmation dialog. The confirmed action then
 * runs, reports its result as a toast and closes the dialog.
 */
import { useEffect, useState } from 'react'
import { KeyRound, LogOut, Mail, Trash2, UserRound } from 'lucide-react'
import toast from 'react-hot-toast'
import { useNavigate } from 'react-router'
import { ActionRow } from '../parts/ActionRow'
import { Button } from '../parts/Button'
import { Card } from '../parts/Card'
import { ConfirmModal } from '../parts/ConfirmModal'
import { EmptyState } from '../parts/EmptyState'
import { Screen } from '../parts/Screen'
import { authService } from '../window/account/authService'
import { isOAuthUser, needsPasswordSetup } from '../window/account/identities'
import type { AccountUser } from '../window/account/accountUser'
import { ProfilePicture } from './ProfilePicture'
import { serverErrorText } from '../window/requestFailure'
import { useStoreActions, useStoreState } from '../appStore'
import { initialsOf } from './displayName'
import styles from './AccountScreen.module.css'

export function AccountScreen() {
  const user = useStoreState((state) => state.auth.user)
  const navigate = useNavigate()
  if (user) return <Account user={user} />
  return (
    <EmptyState
      icon={<UserRound />}
      title="Not Signed In"
      action={
        <Button variant="primary" onClick={() => void navigate('/auth')}>
          Sign In
        </Button>
      }
    >
      Sign in to access your account settings.
    </EmptyState>
  )
}

/**
 * One value stands for all three dialogs, so two can't be open at once. Deletion moves from
 * "delete" to "really delete", and only the second confirmation starts it.
 */
type Question = 'sign out' | 'delete' | 'really delete'

function Account({ user }: { user: AccountUser }) {
  const navigate = useNavigate()
  const { logout, forgetUser, setUser } = useStoreActions((actions) => actions.auth)
  const [question, setQuestion] = useState<Question | null>(null)
  const [isDeleting, setDeleting] = useState(false)
  const close = () => setQuestion(null)
  // The metadata can be missing, hence the optional chaining. The name below is chosen with `||`,
  // so empty strings are skipped too: a `display_name` of "" and a `full_name` of "Ann" give
  // "Ann", and without metadata the result is "User".
  const profile = user.user_metadata
  // Unlike `displayName.ts`, this prefers the name that the user typed when creating the account.
  const name = profile?.display_name || profile?.full_name || profile?.name || 'User'

  // Loads the user's record again, because the user may have confirmed a new email address since the sign-in.
  useEffect(() => {
    // A failed request is ignored on purpose: the page keeps showing the user from the store. The
    // effect depends on `setUser` and not on `user`, because storing the fresh record changes
    // `user` and would otherwise start the next request.
    authService.getProfile().then(
      ({ user }) => user && setUser(user),
      () => {},
    )
  }, [setUser])

  const signOut = async () => {
    try {
      await logout()
      toast.success('Logged out successfully')
      void navigate('/')
    } catch {
      toast.error('Failed to logout')
    }
    // Reached after success and failure alike, so a failed logout also closes the dialog and
    // leaves only the toast.
    close()
  }

  const deleteAccount = async () => {
    setDeleting(true)
    try {
      await authService.deleteAccount()
      // The local user is forgotten only after the server has deleted the account. If the deletion
      // is rejected, this line is skipped and the user stays signed in.
      await forgetUser()
      toast.success('Account deleted successfully')
      void navigate('/')
    } catch (error) {
      // Prefers the text that can be drawn from the server's error, and falls back to the general
      // sentence when there is none.
      toast.error(serverErrorText(error) ?? 'Failed to delete account. Please try again.')
    }
    setDeleting(false)
    close()
  }

  // Users with an OAuth identity get no row for the email address, but the password row stays for
  // everyone and only changes its title.
  return (
    <Screen narrow title="Account" leading={<UserRound className={styles.icon} aria-hidden />}>
      <Card className={styles.person}>
        <ProfilePicture
          user={user}
          initials={initialsOf({ ...user, display_name: profile?.display_name })}
          size={64}
          alt={name}
        />
        <div>
          <strong>{name}</strong>
          <span>{user.email}</span>
        </div>
      </Card>
      <Card title="Account Actions">
        {!isOAuthUser(user) && (
          <ActionRow
            title="Change Email"
            icon={<Mail aria-hidden />}
            onClick={() => void navigate('/account/change-email')}
          />
        )}
        <ActionRow
          title={needsPasswordSetup(user) ? 'Add Password' : 'Change Password'}
          icon={<KeyRound aria-hidden />}
          onClick={() => void navigate('/account/change-password')}
        />
        <ActionRow title="Logout" icon={<LogOut aria-hidden />} onClick={() => setQuestion('sign out')} />
        <ActionRow
          danger
          title={isDeleting ? 'Deleting...' : 'Delete Account'}
          icon={<Trash2 aria-hidden />}
          disabled={isDeleting}
          onClick={() => setQuestion('delete')}
        />
      </Card>
      <ConfirmModal
        isOpen={question === 'sign out'}
        title="Logout"
        message="Are you sure you want to logout?"
        confirmLabel="Logout"
        onConfirm={signOut}
        onCancel={close}
      />
      <ConfirmModal
        isOpen={question === 'delete'}
        title="Delete Account"
        message="This will permanently delete your account and all your collections. This action cannot be undone."
        confirmLabel="Delete Account"
        confirmVariant="danger"
        onConfirm={() => setQuestion('really delete')}
        onCancel={close}
      />
      <ConfirmModal
        isOpen={question === 'really delete'}
        title="Are you absolutely sure?"
        message="Please confirm you want to permanently delete your account. All your collections will be lost forever."
        confirmLabel="Yes, Delete My Account"
        confirmVariant="danger"
        onConfirm={deleteAccount}
        onCancel={close}
      />
    </Screen>
  )
}
