import type {
  ArtworkSpread,
  AutomationStep,
  AutomationTarget,
  AutomationAction,
} from '../../../shared/bridge/automations'
import { findStepTypeEntry, type StepContext } from '../stepTypes'

/** The state of one step in the wizard's form. */
export interface StepFormState {
  type: AutomationAction['type']
  /**
   * The settings for each step type that the user has chosen so far. If the user returns to an earlier type, its
   * settings are still there.
   */
  settings: { readonly [type: string]: unknown }
  /** How the step's pictures are distributed over several TVs. An empty text stands for the default. */
  spread: ArtworkSpread | ''
}

export const createDefaultStep = (): StepFormState => ({
  type: 'set-slideshow-status',
  settings: {},
  spread: '',
})

/** The settings of the step's current type. */
export const settingsOf = ({ type, settings }: StepFormState): unknown =>
  settings[type] ?? findStepTypeEntry({ type })?.read({})

export function withSettings(step: StepFormState, changes: object): StepFormState {
  const changed = { ...(settingsOf(step) as object), ...changes }
  return { ...step, settings: { ...step.settings, [step.type]: changed } }
}

/** Converts a stored step into the state of the wizard's form. Without a stored step, returns the default step. */
export function stepFormFromAction(step: AutomationAction | undefined): StepFormState {
  if (!step?.type) return createDefaultStep()
  const { type } = step
  const { target: _, ...params }: { target?: unknown; spread?: unknown } = step.params ?? {}
  const { spread } = params
  return {
    type,
    // The settings of an unknown type are its parameters, so that an edit of other steps keeps them.
    settings: { [type]: findStepTypeEntry(step)?.read(params) ?? params },
    spread: spread === 'split' || spread === 'same' || spread === 'different' ? spread : '',
  }
}

/** Returns the step to store. A step whose type only newer versions of Orvella know stays as it was. */
export function stepFromForm(step: StepFormState, context: StepContext): AutomationStep {
  const type = findStepTypeEntry(step)
  const settings = settingsOf(step)
  const hasSpread = step.spread && type?.spreads?.(settings).length
  const params = {
    ...(type ? type.build(settings, context) : (settings as object)),
    ...(hasSpread && { spread: step.spread }),
  }
  return { type: step.type, params } as AutomationStep
}

/** Says why a step can't be saved. Null if nothing prevents it. */
export function whyStepCannotBeSaved(step: StepFormState, context: StepContext): string | null {
  const type = findStepTypeEntry(step)
  const settings = settingsOf(step)
  return type?.unavailable?.(settings, context) ?? type?.missing?.(settings) ?? null
}

export const singleTvOnlyText = 'A collection can only be synced to one TV at a time. Choose a single TV.'

/** Whether one of the steps can't run on a wall or on all TVs. */
export const needSingleTv = (steps: readonly { type: string }[]): boolean =>
  steps.some((step) => findStepTypeEntry(step)?.needsSingleTv)

/**
 * The ways in which a step's pictures can be distributed over the target's TVs. The first one is the default. Empty for
 * a single TV.
 */
export function availableSpreads(step: StepFormState, target: AutomationTarget | null): ArtworkSpread[] {
  if (!target) return []
  const spreads = findStepTypeEntry(step)?.spreads?.(settingsOf(step)) ?? []
  return spreads.filter((spread) => spread !== 'split' || target.kind === 'wall')
}
