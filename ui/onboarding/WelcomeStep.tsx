/*
 * Greets the user and offers only "Continue", as no step comes before it.
 */
import { Button } from '../parts/Button'
import { Step, type StepProps } from './Step'
import styles from './Steps.module.css'

export function WelcomeStep({ onNext }: StepProps) {
  // The non-breaking spaces keep "on your TV" together when the text wraps.
  return (
    <Step
      title="Welcome!"
      aboveTitle={<img src="/icon.svg" alt="Orvella" className={styles.icon} />}
      text={"Let's get everything set up so you can start displaying art on\u00a0your\u00a0TV."}
      actions={
        <Button variant="primary" autoFocus onClick={onNext}>
          Continue
        </Button>
      }
    />
  )
}
