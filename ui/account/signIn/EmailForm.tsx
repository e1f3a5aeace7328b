/*
 * Collects an email address and a password, plus an optional name for a new account, and signs the
 * user in or up with them. The field texts live in local state, while the busy flag and the two
 * actions come from the store. A submit checks the password length, awaits the matching action and
 * calls the parent back only after it has succeeded.
 */
import { useState, type FormEvent } from 'react'
import { Button } from '../../parts/Button'
import { TextField } from '../../parts/TextField'
import { useStoreActions, useStoreState } from '../../appStore'
import { minPasswordLength } from '../credentialRules'
import styles from './AuthScreen.module.css'

interface EmailFormProps {
  isNew: boolean
  /**
   * Read once, when the form mounts. After the confirmation view the form mounts anew, so the
   * address that was just signed up is filled in again.
   */
  firstEmail: string
  onSignedIn(): void
  onSignedUp(): void
  /** Called after a sign-up if the user has to confirm the email address before signing in. */
  onUnconfirmed(email: string): void
}

/** Signs the user in with an email address and a password or, if `isNew`, creates an account with them. */
export function EmailForm({ isNew, firstEmail, onSignedIn, onSignedUp, onUnconfirmed }: EmailFormProps) {
  const isLoading = useStoreState((state) => state.auth.isLoading)
  const { login, signup } = useStoreActions((actions) => actions.auth)
  const [email, setEmail] = useState(firstEmail)
  const [password, setPassword] = useState('')
  const [displayName, setDisplayName] = useState('')
  const [isTooShort, setTooShort] = useState(false)

  const submit = async (event: FormEvent) => {
    event.preventDefault()
    // Holds for sign-ins as well as sign-ups, and no request is sent. The hint stays until the
    // password is edited.
    if (password.length < minPasswordLength) return setTooShort(true)
    try {
      if (isNew) {
        // An empty name is passed as `undefined`, so the sign-up carries no name instead of an
        // empty one.
        const { user } = await signup({ email, password, displayName: displayName || undefined })
        // A result without a user isn't a failure. The account still waits for its address to be
        // confirmed, so the parent receives the address to show it.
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
          setTooShort(false)
        }}
      />
      <Button type="submit" variant="primary" busy={isLoading}>
        {isLoading ? 'Please wait...' : isNew ? 'Sign Up' : 'Sign In'}
      </Button>
    </form>
  )
}
