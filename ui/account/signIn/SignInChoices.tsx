import type { ReactNode } from 'react'
import { Mail } from 'lucide-react'
import type { SignInProvider } from '../../../shared/bridge/account'
import { AppleMark, GoogleMark } from '../../parts/brandMarks'
import { Button } from '../../parts/Button'
import styles from './SignInChoices.module.css'

interface SignInChoicesProps {
  /** The start of the text on each button: "Continue" or "Sign up". */
  verb?: string
  disabled: boolean
  onProvider(provider: SignInProvider): void
  onEmail(): void
}

/** The buttons to sign in or sign up with Google, Apple or an email address. */
export function SignInChoices({ verb = 'Continue', disabled, onProvider, onEmail }: SignInChoicesProps) {
  const choice = (name: string, icon: ReactNode, onClick: () => void) => (
    <Button className={styles.choice} icon={icon} disabled={disabled} onClick={onClick}>
      {verb} with {name}
    </Button>
  )
  return (
    <div className={styles.choices}>
      {choice('Google', <GoogleMark />, () => onProvider('google'))}
      {choice('Apple', <AppleMark />, () => onProvider('apple'))}
      {choice('Email', <Mail />, onEmail)}
    </div>
  )
}
