/*
 * Asks how the TV is mounted and saves the answer to the store as soon as a radio button changes.
 * "Continue" therefore has nothing to save and only moves on.
 */
import type { Orientation } from '../../shared/bridge/pictures'
import { Button } from '../parts/Button'
import { useStoreActions, useStoreState } from '../appStore'
import { Step, type StepProps } from './Step'
import styles from './Steps.module.css'

/**
 * Pairs the stored value with its label. The value also picks the CSS class of the drawing beside
 * the label, so a new orientation needs a class of the same name in the stylesheet.
 */
const choices: [Orientation, string][] = [
  ['landscape', 'Landscape'],
  ['portrait', 'Portrait'],
]

export function OrientationStep({ onNext, onBack }: StepProps) {
  const orientation = useStoreState((state) => state.orientationMode.value)
  const setOrientation = useStoreActions((actions) => actions.orientationMode.save)
  return (
    <Step
      title="TV Orientation"
      text="How is your Frame TV mounted? This will determine what orientation your files will be saved in."
      actions={
        <>
          <Button onClick={onBack}>Back</Button>
          <Button variant="primary" autoFocus onClick={onNext}>
            Continue
          </Button>
        </>
      }
    >
      <div role="radiogroup" aria-label="TV Orientation" className={styles.orientations}>
        {choices.map(([value, label]) => (
          <label key={value} className={styles.orientation}>
            <input
              type="radio"
              name="orientation"
              checked={value === orientation}
              onChange={() => setOrientation(value)}
            />
            <span className={styles[value]} aria-hidden />
            {label}
          </label>
        ))}
      </div>
    </Step>
  )
}
