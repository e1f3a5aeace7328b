import type { ArtworkSpread, AutomationTarget } from '../../../shared/bridge/automations'
import { availableSpreads, type StepFormState } from '../form/stepFormState'
import { Pills } from './Pills'

const spreadLabels: Record<ArtworkSpread, string> = {
  split: 'Across the wall',
  same: 'Same on each TV',
  different: 'Different on each TV',
}

interface SpreadChoiceProps {
  label?: string
  step: StepFormState
  target: AutomationTarget | null
  onChoose(spread: ArtworkSpread): void
}

/**
 * Lets the user choose how a step's pictures are distributed over several TVs. Shows nothing for a single TV, and for
 * steps without such a choice.
 */
export function SpreadChoice({ label = 'On several TVs', step, target, onChoose }: SpreadChoiceProps) {
  const offered = availableSpreads(step, target)
  if (offered.length === 0) return null
  const chosen = offered.find((spread) => spread === step.spread) ?? offered[0]
  return (
    <Pills
      label={label}
      options={offered.map((value) => ({ value, label: spreadLabels[value] }))}
      isChosen={(value) => value === chosen}
      onChoose={(value) => onChoose(value as ArtworkSpread)}
    />
  )
}
