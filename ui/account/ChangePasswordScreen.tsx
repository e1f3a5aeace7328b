import { useState } from 'react'
import { Eye, EyeOff } from 'lucide-react'
import { IconButton } from '../parts/IconButton'
import { Notice } from '../parts/Notice'
import { TextField } from '../parts/TextField'
import { authService } from '../window/account/authService'
import { getProviders, needsPasswordSetup } from '../window/account/identities'
import type { AccountUser } from '../window/account/accountUser'
import { useStoreActions, useStoreState } from '../appStore'
import { ChangeCredentialForm } from './ChangeCredentialForm'
import { Requirement } from './Requirement'
import { rulesMetByNewPassword } from './credentialRules'
import styles from './ChangeCredentialForm.module.css'

/** Changes the password, or adds the first one for somebody who signs in with Google or Apple. */
export function ChangePasswordScreen() {
  const user = useStoreState((state) => state.auth.user)
  const setUser = useStoreActions((actions) => actions.auth.setUser)
  const isFirst = needsPasswordSetup(user)
  const [current, setCurrent] = useState('')
  const [password, setPassword] = useState('')
  const [confirmation, setConfirmation] = useState('')
  const { isLong, isDifferent, isConfirmed, isReady } = rulesMetByNewPassword(
    password,
    confirmation,
    isFirst ? null : current,
  )

  const addPassword = async () => {
    const answer = await authService.addPassword(password)
    if (answer.user) setUser(answer.user)
  }

  const texts = isFirst
    ? {
        title: 'Add Password',
        subtitle: `You're signed in with ${providerName(user)}. Add a password so you can also sign in with email and password.`,
        submitLabel: 'Add Password',
        busyLabel: 'Adding...',
        success: 'Password added successfully',
        fallback: 'Failed to add password. Please try again.',
      }
    : {
        title: 'Change Password',
        subtitle: 'Enter your current password and choose a new password',
        submitLabel: 'Change Password',
        busyLabel: 'Changing...',
        success: 'Password changed successfully',
        fallback: 'Failed to change password. Please try again.',
      }

  return (
    <ChangeCredentialForm
      {...texts}
      isReady={isReady}
      send={isFirst ? addPassword : () => authService.changePassword(current, password)}
    >
      {isFirst ? (
        <Notice>
          This account currently uses {getProviders(user).join(', ')}. Adding a password will let you sign in
          with your email and password too.
        </Notice>
      ) : (
        <PasswordField
          label="Current Password"
          placeholder="Enter current password"
          autoComplete="current-password"
          autoFocus
          value={current}
          onChange={setCurrent}
        />
      )}
      <PasswordField
        label={isFirst ? 'Password' : 'New Password'}
        placeholder={isFirst ? 'Create a password' : 'Enter new password'}
        autoFocus={isFirst}
        value={password}
        onChange={setPassword}
      />
      <ul className={isFirst ? styles.check : styles.checks}>
        <Requirement isMet={isLong} isPending>
          At least 6 characters
        </Requirement>
        {!isFirst && current && isLong && (
          <Requirement isMet={isDifferent}>Different from current password</Requirement>
        )}
      </ul>
      <PasswordField
        label={isFirst ? 'Confirm Password' : 'Confirm New Password'}
        placeholder={isFirst ? 'Confirm password' : 'Confirm new password'}
        value={confirmation}
        onChange={setConfirmation}
      />
      <ul className={styles.check}>
        {confirmation && (
          <Requirement isMet={isConfirmed}>
            {isConfirmed ? 'Passwords match' : "Passwords don't match"}
          </Requirement>
        )}
      </ul>
    </ChangeCredentialForm>
  )
}

function providerName(user: AccountUser | null): string {
  const provider = user?.app_metadata?.provider || user?.raw_app_meta_data?.provider
  if (!provider) return 'your provider'
  return { google: 'Google', apple: 'Apple' }[provider] ?? provider
}

interface PasswordFieldProps {
  label: string
  placeholder: string
  autoComplete?: string
  autoFocus?: boolean
  value: string
  onChange(value: string): void
}

function PasswordField({ autoComplete = 'new-password', ...field }: PasswordFieldProps) {
  const [isShown, setShown] = useState(false)
  return (
    <TextField
      {...field}
      type={isShown ? 'text' : 'password'}
      autoComplete={autoComplete}
      trailing={
        <IconButton
          small
          label={isShown ? 'Hide password' : 'Show password'}
          icon={isShown ? <EyeOff /> : <Eye />}
          onClick={() => setShown(!isShown)}
        />
      }
    />
  )
}
