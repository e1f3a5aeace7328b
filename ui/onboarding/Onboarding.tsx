import { useState, type ComponentType } from 'react'
import { flushSync } from 'react-dom'
import { joinClassNames } from '../parts/joinClassNames'
import { tooltipAttributes } from '../parts/TooltipLayer'
import { hasWindowButtonsInside } from '../window/computer'
import { AddTvStep } from './AddTvStep'
import { DownloadLocationStep } from './DownloadLocationStep'
import { FinishStep } from './FinishStep'
import { OrientationStep } from './OrientationStep'
import { SignInStep } from './SignInStep'
import type { StepProps } from './Step'
import { WelcomeStep } from './WelcomeStep'
import styles from './Onboarding.module.css'

const onboardingSteps: [name: string, Step: ComponentType<StepProps>][] = [
  ['Welcome', WelcomeStep],
  ['TV Orientation', OrientationStep],
  ['Download Location', DownloadLocationStep],
  ['Your TVs', AddTvStep],
  ['Sign In', SignInStep],
  ['All Set', FinishStep],
]

/** The steps that a new user goes through: orientation of the TVs, folder for pictures, TVs and sign-in. */
export function Onboarding() {
  const [index, setIndex] = useState(0)
  const [furthest, setFurthest] = useState(0)
  const [, Step] = onboardingSteps[index]!

  const goTo = (next: number) => {
    if (!onboardingSteps[next]) return
    slide(next > index ? 'forward' : 'back', () => {
      setIndex(next)
      setFurthest(Math.max(furthest, next))
    })
  }

  return (
    <div className={styles.window}>
      <div className={joinClassNames(styles.strip, hasWindowButtonsInside() && styles.besideWindowButtons)} />
      <main className={styles.steps}>
        <Step onNext={() => goTo(index + 1)} onBack={() => goTo(index - 1)} />
      </main>
      <nav aria-label="Steps" className={styles.dots}>
        {onboardingSteps.map(([name], step) => (
          <button
            key={name}
            type="button"
            aria-label={name}
            aria-current={step === index ? 'step' : undefined}
            disabled={step > furthest}
            onClick={() => step !== index && goTo(step)}
            {...tooltipAttributes(name)}
          />
        ))}
      </nav>
    </div>
  )
}

/** Slides to another step. The browser animates a snapshot of the old step, so the user can't click the old buttons. */
function slide(direction: 'forward' | 'back', change: () => void) {
  const isStill = window.matchMedia?.('(prefers-reduced-motion: reduce)').matches
  if (!document.startViewTransition || isStill) return change()
  document.documentElement.dataset.slide = direction
  const { ready } = document.startViewTransition(() => flushSync(change))
  // `ready` rejects if another transition starts before this one is ready, which is no error.
  ready.catch(() => {})
}
