import { useState } from 'react'
import { Card } from '../parts/Card'
import { Notice } from '../parts/Notice'
import { TextField } from '../parts/TextField'
import { authService } from '../window/account/authService'
import { useStoreState } from '../appStore'
import { ChangeCredentialForm } from './ChangeCredentialForm'
import { Requirement } from './Requirement'
import { rulesMetByNewEmail } from './credentialRules'
import styles from './ChangeCredentialForm.module.css'

export function ChangeEmailScreen() {
  const current = useStoreState((state) => state.auth.user?.email)
  const [email, setEmail] = useState('')
  const [confirmation, setConfirmation] = useState('')
  const { isValid, isDifferent, isConfirmed, isReady } = rulesMetByNewEmail(email, confirmation, current)
  return (
    <ChangeCredentialForm
      title="Change Email"
      subtitle="Enter your new email address. You'll receive a confirmation link to activate it."
      submitLabel="Change Email"
      busyLabel="Sending..."
      isReady={isReady}
      success="Confirmation email sent! Please check your new email inbox."
      fallback="Failed to change email. Please try again."
      send={() => authService.changeEmail(email)}
    >
      <Card className={styles.current}>
        <span>Current Email</span>
        {current}
      </Card>
      <TextField
        label="New Email Address"
        placeholder="Enter new email"
        type="email"
        autoComplete="email"
        autoFocus
        value={email}
        onChange={setEmail}
      />
      <ul className={styles.checks}>
        <Requirement isMet={isValid} isPending>
          Valid email format
        </Requirement>
        {current && isValid && <Requirement isMet={isDifferent}>Different from current email</Requirement>}
      </ul>
      <TextField
        label="Confirm New Email"
        placeholder="Confirm new email"
        type="email"
        autoComplete="email"
        value={confirmation}
        onChange={setConfirmation}
      />
      <ul className={styles.check}>
        {confirmation && (
          <Requirement isMet={isConfirmed}>{isConfirmed ? 'Emails match' : "Emails don't match"}</Requirement>
        )}
      </ul>
      <Notice>
        A confirmation link will be sent to your new email. Your email won&apos;t change until you click the
        link.
      </Notice>
    </ChangeCredentialForm>
  )
}
