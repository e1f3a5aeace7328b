import type { Automation, AutomationAction, AutomationStep } from '../bridge/automations'

export const SEQUENCE_ACTION = 'sequence'
export const SCENE_ACTION = 'show-scene'

/** An action is either a single step or a sequence of steps. */
export function stepsOf(action: Automation['action'] | null | undefined): AutomationStep[] {
  if (action?.type !== SEQUENCE_ACTION) return action?.type ? [action] : []
  const steps: unknown = action.params?.steps
  return Array.isArray(steps) ? steps.filter((step: AutomationStep | null) => isText(step?.type)) : []
}

/** Returns the action with changed steps, or the same action if `change` returns the same steps. */
export async function withStepsChanged(
  action: AutomationAction,
  change: (step: AutomationStep) => Promise<AutomationStep>,
): Promise<AutomationAction> {
  if (action.type !== SEQUENCE_ACTION) return change(action)
  const steps = await Promise.all(stepsOf(action).map(change))
  return steps.every((step, place) => step === stepsOf(action)[place])
    ? action
    : { ...action, params: { ...action.params, steps } }
}

/** Scenes are shown on their own TVs, so an automation that only shows scenes needs no target. */
export const showsOnlyScenes = (steps: readonly { type: string }[]): boolean =>
  steps.length > 0 && steps.every(({ type }) => type === SCENE_ACTION)

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''
