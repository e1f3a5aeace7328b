import {
  allSteps,
  createDefaultStep,
  maxAutomationSteps,
  pickStepFields,
  stepFields,
  type AutomationFormState,
  type StepFields,
} from '../form/formState'

/** The form, and which of its steps is being edited. */
export interface Editing {
  form: AutomationFormState
  activeStep: number
  /** How many of the steps the record had already: their kind can't be changed. */
  recordSteps: number
}

/** The form as the active step has it: name, timing and target belong to all steps. */
export const activeView = ({ form, activeStep }: Editing): AutomationFormState =>
  activeStep === 0 ? form : { ...form, ...form.extraSteps[activeStep - 1] }

const isStepField = (field: string) => (stepFields as string[]).includes(field)

export function changeForm(editing: Editing, changes: Partial<AutomationFormState>): Editing {
  const { form, activeStep } = editing
  if (activeStep === 0) return { ...editing, form: { ...form, ...changes } }
  const entries = Object.entries(changes)
  const ofStep = Object.fromEntries(entries.filter(([field]) => isStepField(field))) as Partial<StepFields>
  const ofAll = Object.fromEntries(entries.filter(([field]) => !isStepField(field)))
  const extraSteps = form.extraSteps.map((step, index) =>
    index === activeStep - 1 ? { ...step, ...ofStep } : step,
  )
  return { ...editing, form: { ...form, ...ofAll, extraSteps } }
}

/** Also of a step that isn't the active one. */
export const changeStep = (editing: Editing, step: number, changes: Partial<StepFields>): Editing => ({
  ...changeForm({ ...editing, activeStep: step }, changes),
  activeStep: editing.activeStep,
})

export function addStep(editing: Editing): Editing {
  const { form } = editing
  if (allSteps(form).length >= maxAutomationSteps) return editing
  const extraSteps = [...form.extraSteps, createDefaultStep()]
  return { ...editing, form: { ...form, extraSteps }, activeStep: extraSteps.length }
}

export function removeStep(editing: Editing, index: number): Editing {
  const { form, activeStep, recordSteps } = editing
  const steps = allSteps(form).map(pickStepFields)
  const [first, ...extraSteps] = steps.filter((_, other) => other !== index)
  if (!first) return editing
  const wasLast = activeStep === steps.length - 1
  return {
    form: { ...form, ...first, extraSteps },
    activeStep: activeStep > index || wasLast ? Math.max(0, activeStep - 1) : activeStep,
    recordSteps: index < recordSteps ? recordSteps - 1 : recordSteps,
  }
}
