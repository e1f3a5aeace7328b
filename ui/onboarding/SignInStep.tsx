/*
 * Shows sign-in choices, or a greeting once the store has a user. Signing in with a provider
 * doesn't move on by itself: the new user in the store makes the step render the greeting, whose
 * button continues. Email and "Skip" move on at once and leave a note about which was chosen.
 */
import { CircleCheck } from 'lucide-react'
import { displayNameOrEmailPrefix } from '../account/displayName'
import { SignInChoices } from '../account/signIn/SignInChoices'
import { useProviderSignIn } from '../account/signIn/useProviderSignIn'
import { Button } from '../parts/Button'
import { useStoreState } from '../appStore'
import { emailSignIn } from '../window/account/emailSignInWanted'
import { Step, type StepProps } from './Step'
import styles from './Steps.module.css'

/**
 * Lets the user sign in, or continue without an account. Signing in by email begins only after the setup, in the main
 * window.
 */
export function SignInStep({ onNext, onBack }: StepProps) {
  const { user, isLoading } = useStoreState((state) => state.auth)
  const startWith = useProviderSignIn()
  // "Skip" stores false explicitly, so a user who chose email, came back and then skipped isn't
  // asked for an email sign-in later.
  const saveEmailChoiceAndContinue = (byEmail: boolean) => {
    emailSignIn.setWanted(byEmail)
    onNext()
  }

  if (user) {
    return (
      <Step
        title={`Welcome, ${displayNameOrEmailPrefix(user)}!`}
        aboveTitle={<CircleCheck className={styles.success} aria-hidden />}
        text={user.email}
        actions={
          <Button variant="primary" autoFocus onClick={onNext}>
            Continue
          </Button>
        }
      />
    )
  }
  return (
    <Step
      title="Sign In"
      text="Save collections and sync settings across devices."
      actions={
        <>
          <Button onClick={onBack}>Back</Button>
          <Button autoFocus onClick={() => saveEmailChoiceAndContinue(false)}>
            Skip
          </Button>
        </>
      }
    >
      <SignInChoices
        disabled={isLoading}
        onProvider={startWith}
        onEmail={() => saveEmailChoiceAndContinue(true)}
      />
    </Step>
  )
}
