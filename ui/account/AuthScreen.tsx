/*
 * Signs users in or up, by provider or by email, and shows a profile instead once the store says
 * that someone is authenticated. `AuthScreen` holds the step (`view`) and the mode (`isNew`),
 * while the store holds the progress and the error that its parts share. `EmailForm` calls the
 * store's actions and reports the outcome through callbacks, and provider sign-ins end in the same
 * `finish`. Both lead to `goBack`, which follows the `returnTo` that the caller put into the
 * navigation state.
 */
import { useEffect, useState, type FormEvent, type ReactNode } from 'react'
import toast from 'react-hot-toast'
import { useLocation, useNavigate } from 'react-router'
import { Button } from '../parts/Button'
import { Notice } from '../parts/Notice'
import { TextField } from '../parts/TextField'
import { ProfilePicture } from './ProfilePicture'
import { emailSignIn } from '../window/account/emailSignInWanted'
import { useReadLocation } from '../window/history/navigation'
import { useStoreActions, useStoreState } from '../appStore'
import { displayNameOrEmailPrefix, initialsOf } from './displayName'
import { minPasswordLength } from './credentialRules'
import { SignInChoices } from './SignInChoices'
import { useProviderSignIn } from './useProviderSignIn'
import { systemWords } from '../../shared/systemWords'
import styles from './AuthScreen.module.css'

/** The screen to sign in or sign up. If the user is signed in, it shows the profile and a button to sign out. */
export function AuthScreen() {
  const navigate = useNavigate()
  // `key` identifies this visit in the history, and `goBack` compares it later. The state is null
  // when the screen was opened without one, so its fields are read with `?.`.
  const { key, state } = useLocation()
  /** The path of the screen that opens after the sign-in. With -1, the previous screen opens again. */
  const returnTo: unknown = state?.returnTo
  // A function rather than a value, because `goBack` runs after a wait and needs the place at that
  // moment. `key` in its closure still belongs to the render in which the sign-in began.
  const readPlace = useReadLocation()
  const { isAuthenticated, isLoading, error } = useStoreState((state) => state.auth)
  const clearError = useStoreActions((actions) => actions.auth.clearError)
  const [isNew, setNew] = useState(false)
  // The navigation state counts only for the first render. With `byEmail`, the form opens
  // directly, but the user can still switch to the other options.
  const [view, setView] = useState<'main' | 'email' | 'confirmation'>(state?.byEmail ? 'email' : 'main')
  /** The email address that a new user must confirm before the first sign-in. */
  const [newEmail, setNewEmail] = useState('')

  const goBack = () => {
    // While the sign-in was running, the user may have opened another screen, which then stays open.
    if (readPlace().key !== key) return
    // A path replaces this entry in the history, so that the Back button doesn't lead to the
    // sign-in screen again. With -1 there is nothing to replace, and any other value, such as a
    // missing one, leads to "/".
    if (returnTo === -1) void navigate(-1)
    else void navigate(typeof returnTo === 'string' ? returnTo : '/', { replace: true })
  }
  // The toast appears even if `goBack` then does nothing because the user has moved on.
  const finish = () => {
    toast.success('Signed in successfully!')
    goBack()
  }
  const startWith = useProviderSignIn(finish)
  useEffect(() => emailSignIn.setWanted(false), [])
  // The error lives in the store and would outlast a change of form. Clearing it on mount and on
  // each change of mode or view keeps, for example, a failed sign-in from being shown above the
  // sign-up form.
  useEffect(() => {
    clearError()
  }, [clearError, isNew, view])

  // This return has to stay below all hooks, since React needs the same hooks in the same order on
  // every render.
  if (isAuthenticated) return <Profile />

  if (view === 'confirmation') {
    // The account exists by now, so the form must open in sign-in mode. `newEmail` is kept and
    // fills in the address there.
    const signIn = () => {
      setNew(false)
      setView('email')
    }
    return (
      <AuthLayout title="Check Your Email" subtitle="Your account is almost ready.">
        <Notice>Open the link in the email that was sent to {newEmail}, then sign in.</Notice>
        <Button variant="primary" onClick={signIn}>
          Sign In
        </Button>
      </AuthLayout>
    )
  }

  const verb = isNew ? 'Sign Up' : 'Sign In'
  const modeSwitch = (
    <p className={styles.switch}>
      {isNew ? 'Already have an account?' : "Don't have an account?"}
      <Button small variant="quiet" onClick={() => setNew(!isNew)}>
        {isNew ? 'Sign In' : 'Sign Up'}
      </Button>
    </p>
  )

  // Switching between sign-in and sign-up keeps `EmailForm` mounted, so the typed email and
  // password survive. Going back to all options unmounts it and discards them.
  if (view === 'email') {
    return (
      <AuthLayout
        title={verb}
        subtitle={isNew ? 'Create an account with your email.' : 'Enter your email and password to sign in.'}
      >
        {error && <Notice tone="danger">{error}</Notice>}
        <EmailForm
          isNew={isNew}
          firstEmail={newEmail}
          onSignedIn={finish}
          onSignedUp={() => {
            toast.success('Account created! Please check your email to verify.')
            // Without `returnTo`, the user only wanted an account, and this screen now shows its profile.
            if (returnTo) goBack()
          }}
          onUnconfirmed={(email) => {
            setNewEmail(email)
            setView('confirmation')
          }}
        />
        <div className={styles.below}>
          <Button small variant="quiet" onClick={() => setView('main')}>
            Back to all options
          </Button>
          {modeSwitch}
        </div>
      </AuthLayout>
    )
  }
  return (
    <AuthLayout
      title={verb}
      subtitle={
        isNew
          ? `Create collections that sync across your devices. Art you crop stays saved on this ${systemWords.computer}.`
          : `Reach your synced collections from any device. Art you crop stays saved on this ${systemWords.computer}.`
      }
    >
      {error && <Notice tone="danger">{error}</Notice>}
      <SignInChoices
        verb={isNew ? 'Sign up' : 'Continue'}
        disabled={isLoading}
        onProvider={startWith}
        onEmail={() => setView('email')}
      />
      <div className={styles.below}>{modeSwitch}</div>
    </AuthLayout>
  )
}

interface AuthLayoutProps {
  title: string
  subtitle: string
  children: ReactNode
}

function AuthLayout({ title, subtitle, children }: AuthLayoutProps) {
  return (
    <div className={styles.layout}>
      <header>
        <h1>{title}</h1>
        <p>{subtitle}</p>
      </header>
      {children}
    </div>
  )
}

/**
 * A successful submit leads to one of the three callbacks: `onSignedIn` after a login, and one of
 * the other two after a sign-up. After a failure, none is called.
 */
interface EmailFormProps {
  isNew: boolean
  firstEmail: string
  onSignedIn(): void
  onSignedUp(): void
  /** Called after a sign-up if the user has to confirm the email address before signing in. */
  onUnconfirmed(email: string): void
}

function EmailForm({ isNew, firstEmail, onSignedIn, onSignedUp, onUnconfirmed }: EmailFormProps) {
  const isLoading = useStoreState((state) => state.auth.isLoading)
  const { login, signup } = useStoreActions((actions) => actions.auth)
  // `firstEmail` is only the starting value. Later changes of the prop don't overwrite what the
  // user has typed.
  const [email, setEmail] = useState(firstEmail)
  const [password, setPassword] = useState('')
  const [displayName, setDisplayName] = useState('')
  const [isTooShort, setTooShort] = useState(false)

  const submit = async (event: FormEvent) => {
    event.preventDefault()
    // Checked before any request and in both modes. A password of exactly `minPasswordLength`
    // characters passes.
    if (password.length < minPasswordLength) return setTooShort(true)
    try {
      if (isNew) {
        // An empty name is passed as `undefined`, so the action can tell that none was given.
        const { user } = await signup({ email, password, displayName: displayName || undefined })
        // A returned user means that the account can be used right away. Without one, the address
        // has to be confirmed first, and the screen moves on to the confirmation view.
        if (user) onSignedUp()
        else onUnconfirmed(email)
      } else {
        await login({ email, password })
        onSignedIn()
      }
    } catch (error) {
      // The screen shows the error message from the store, so the error is only logged here.
      console.error('Auth error:', error)
    }
  }

  return (
    <form className={styles.form} onSubmit={submit}>
      {isNew && (
        <TextField
          label="Display name (optional)"
          hideLabel
          placeholder="Display name (optional)"
          autoComplete="name"
          value={displayName}
          onChange={setDisplayName}
        />
      )}
      <TextField
        label="Email"
        hideLabel
        placeholder="Email"
        type="email"
        autoComplete="email"
        required
        autoFocus
        value={email}
        onChange={setEmail}
      />
      <TextField
        label="Password"
        hideLabel
        placeholder="Password"
        type="password"
        autoComplete={isNew ? 'new-password' : 'current-password'}
        required
        error={isTooShort ? `Use at least ${minPasswordLength} characters.` : null}
        value={password}
        onChange={(text) => {
          setPassword(text)
          // The message disappears with the next keystroke, and the length is checked again only
          // on submit.
          setTooShort(false)
        }}
      />
      <Button type="submit" variant="primary" busy={isLoading}>
        {isLoading ? 'Please wait...' : isNew ? 'Sign Up' : 'Sign In'}
      </Button>
    </form>
  )
}

/**
 * Doesn't navigate after signing out: `AuthScreen` replaces it with the sign-in choices when
 * `isAuthenticated` in the store turns false. The same `isLoading` that marks a sign-in keeps the
 * button busy here.
 */
function Profile() {
  const { user, isLoading } = useStoreState((state) => state.auth)
  const logout = useStoreActions((actions) => actions.auth.logout)
  const signOut = async () => {
    try {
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
