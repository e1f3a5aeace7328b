/*
 * Replaces the scene names stored in automations with those that `scenes` has now, in copies, so
 * the given automations stay unchanged.
 */
import { stepsOf } from '../../shared/automationActions'
import type { AutomationStep, Schedule, ScheduleAction } from '../../shared/bridge/automations'
import type { Host } from '../host'

/** Returns automations with the present names of their scenes. The stored names may be older. */
export function withSceneNames({ scenes }: Pick<Host, 'scenes'>, schedules: readonly Schedule[]): Schedule[] {
  const named = (step: AutomationStep): AutomationStep => {
    // A scene that isn't found, or has no name, leaves the step with its stored name.
    const name = step.type === 'show-scene' && scenes.get(step.params.sceneId)?.name
    return name ? ({ ...step, params: { ...step.params, sceneName: name } } as AutomationStep) : step
  }
  return schedules.map((schedule) => {
    const { action } = schedule
    const steps = stepsOf(action)
    // Without a scene step the same object is returned, not a copy.
    if (!steps.some(({ type }) => type === 'show-scene')) return schedule
    const next =
      action.type === 'sequence'
        ? { ...action, params: { ...action.params, steps: steps.map(named) } }
        : (named(action) as ScheduleAction)
    return { ...schedule, action: next }
  })
}
