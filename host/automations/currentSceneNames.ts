import { stepsOf } from '../../shared/automationActions'
import type { AutomationStep, Automation, AutomationAction } from '../../shared/bridge/automations'
import type { Host } from '../host'

/** Returns automations with the current names of their scenes. The stored names may be outdated. */
export function withCurrentSceneNames(
  { scenes }: Pick<Host, 'scenes'>,
  automations: readonly Automation[],
): Automation[] {
  const named = (step: AutomationStep): AutomationStep => {
    const name = step.type === 'show-scene' && scenes.get(step.params.sceneId)?.name
    return name ? ({ ...step, params: { ...step.params, sceneName: name } } as AutomationStep) : step
  }
  return automations.map((automation) => {
    const { action } = automation
    const steps = stepsOf(action)
    if (!steps.some(({ type }) => type === 'show-scene')) return automation
    const next =
      action.type === 'sequence'
        ? { ...action, params: { ...action.params, steps: steps.map(named) } }
        : (named(action) as AutomationAction)
    return { ...automation, action: next }
  })
}
