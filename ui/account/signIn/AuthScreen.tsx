import { useEffect, useState } from 'react'
import toast from 'react-hot-toast'
import { useLocation, useNavigate } from 'react-router'
import { Button } from '../../parts/Button'
import { Notice } from '../../parts/Notice'
import { emailSignIn } from '../../window/account/emailSignInWanted'
import { useReadLocation } from '../../window/history/navigation'
import { useStoreActions, useStoreState } from '../../appStore'
import { AuthLayout } from './AuthLayout'
import { EmailForm } from './EmailForm'
import { SignedInProfile } from './SignedInProfile'
import { SignInChoices } from './SignInChoices'
import { useProviderSignIn } from './useProviderSignIn'
import { systemWords } from '../../../shared/systemWords'
import styles from './AuthScreen.module.css'

const subtitle = (isNew: boolean) =>
  isNew
    ? `Create collections that sync across your devices. Art you crop stays saved on this ${systemWords.computer}.`
    : `Reach your synced collections from any device. Art you crop stays saved on this ${systemWords.computer}.`

const emailSubtitle = (isNew: boolean) =>
  isNew ? 'Create an account with your email.' : 'Enter your email and password to sign in.'

/** The screen to sign in or sign up. If the user is signed in, it shows the profile and a button to sign out. */
export function AuthScreen() {
  const navigate = useNavigate()
  const { key, state } = useLocation()
  /** The path of the screen that opens after the sign-in. With -1, the previous screen opens again. */
  const returnTo: unknown = state?.returnTo
  const readPlace = useReadLocation()
  const { isAuthenticated, isLoading, error } = useStoreState((state) => state.auth)
  const clearError = useStoreActions((actions) => actions.auth.clearError)
  const [isNew, setNew] = useState(false)
  const [view, setView] = useState<'main' | 'email' | 'confirmation'>(state?.byEmail ? 'email' : 'main')
  /** The email address that a new user must confirm before the first sign-in. */
  const [newEmail, setNewEmail] = useState('')

  const goBack = () => {
    // While the sign-in was running, the user may have opened another screen, which then stays open.
    if (readPlace().key !== key) return
    if (returnTo === -1) void navigate(-1)
    else void navigate(typeof returnTo === 'string' ? returnTo : '/', { replace: true })
  }
  const showSuccessAndGoBack = () => {
    toast.success('Signed in successfully!')
    goBack()
  }
  const startWith = useProviderSignIn(showSuccessAndGoBack)
  useEffect(() => emailSignIn.setWanted(false), [])
  useEffect(() => {
    clearError()
  }, [clearError, isNew, view])

  if (isAuthenticated) return <SignedInProfile />

  if (view === 'confirmation') {
    return (
      <AuthLayout title="Check Your Email" subtitle="Your account is almost ready.">
        <Notice>Open the link in the email that was sent to {newEmail}, then sign in.</Notice>
        <Button
          variant="primary"
          onClick={() => {
            setNew(false)
            setView('email')
          }}
        >
          Sign In
        </Button>
      </AuthLayout>
    )
  }

  const byEmail = view === 'email'
  return (
    <AuthLayout
      title={isNew ? 'Sign Up' : 'Sign In'}
      subtitle={byEmail ? emailSubtitle(isNew) : subtitle(isNew)}
    >
      {error && <Notice tone="danger">{error}</Notice>}
      {byEmail ? (
        <EmailForm
          isNew={isNew}
          firstEmail={newEmail}
          onSignedIn={showSuccessAndGoBack}
          onSignedUp={() => {
            toast.success('Account created! Please check your email to verify.')
            // Without `returnTo`, the user only wanted an account. This screen stays open then, and shows the profile.
            if (returnTo) goBack()
          }}
          onUnconfirmed={(email) => {
            setNewEmail(email)
            setView('confirmation')
          }}
        />
      ) : (
        <SignInChoices
          verb={isNew ? 'Sign up' : 'Continue'}
          disabled={isLoading}
          onProvider={startWith}
          onEmail={() => setView('email')}
        />
      )}
      <div className={styles.below}>
        {byEmail && (
          <Button small variant="quiet" onClick={() => setView('main')}>
            Back to all options
          </Button>
        )}
        <p className={styles.switch}>
          {isNew ? 'Already have an account?' : "Don't have an account?"}
          <Button small variant="quiet" onClick={() => setNew(!isNew)}>
            {isNew ? 'Sign In' : 'Sign Up'}
          </Button>
        </p>
      </div>
    </AuthLayout>
  )
}
