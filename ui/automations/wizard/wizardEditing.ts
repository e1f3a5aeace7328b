import { maxAutomationSteps, type AutomationFormState } from '../form/formState'
import { createDefaultStep, type StepFormState } from '../form/stepFormState'

/** The form, and which of its steps is being edited. Immutable: each change creates a new record. */
export interface WizardState {
  form: AutomationFormState
  activeStep: number
  /**
   * How many of the steps were already stored when the wizard opened. The user can't change the type of these steps.
   */
  storedStepCount: number
  /** Whether the user has entered or changed something. */
  isChanged: boolean
}

export const changeForm = (editing: WizardState, changes: Partial<AutomationFormState>): WizardState => ({
  ...editing,
  form: { ...editing.form, ...changes },
  isChanged: true,
})

export const changeStep = (
  editing: WizardState,
  index: number,
  change: (step: StepFormState) => StepFormState,
): WizardState =>
  changeForm(editing, {
    steps: editing.form.steps.map((step, other) => (other === index ? change(step) : step)),
  })

/** Adds a step with default settings, and selects it for editing. Does nothing if no more steps are allowed. */
export function addStep(editing: WizardState): WizardState {
  const { steps } = editing.form
  if (steps.length >= maxAutomationSteps) return editing
  return { ...changeForm(editing, { steps: [...steps, createDefaultStep()] }), activeStep: steps.length }
}

/** Does nothing if it is the only step. */
export function removeStep(editing: WizardState, index: number): WizardState {
  const { form, activeStep, storedStepCount } = editing
  const steps = form.steps.filter((_, other) => other !== index)
  if (steps.length === 0) return editing
  const wasLast = activeStep === steps.length
  return {
    ...changeForm(editing, { steps }),
    activeStep: activeStep > index || wasLast ? Math.max(0, activeStep - 1) : activeStep,
    storedStepCount: index < storedStepCount ? storedStepCount - 1 : storedStepCount,
  }
}
