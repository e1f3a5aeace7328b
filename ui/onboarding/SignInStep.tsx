import { CircleCheck } from 'lucide-react'
import { signedInName } from '../account/profile'
import { SignInChoices } from '../account/SignInChoices'
import { useProviderSignIn } from '../account/useProviderSignIn'
import { Button } from '../parts/Button'
import { useStoreState } from '../window/store/appStore'
import { Step, type StepProps } from './Step'
import styles from './Steps.module.css'

export function SignInStep({ onNext, onBack }: StepProps) {
  const { user, isLoading } = useStoreState((state) => state.auth)
  const startWith = useProviderSignIn()

  if (user) {
    return (
      <Step
        title={`Welcome, ${signedInName(user)}!`}
        picture={<CircleCheck className={styles.success} aria-hidden />}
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
          <Button autoFocus onClick={onNext}>
            Skip
          </Button>
        </>
      }
    >
      <SignInChoices disabled={isLoading} onProvider={startWith} onEmail={onNext} />
    </Step>
  )
}
