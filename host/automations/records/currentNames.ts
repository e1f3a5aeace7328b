import { stepsOf, withStepsChanged } from '../../../shared/automations/automationActions'
import { multiTvTargetOf } from '../../../shared/automations/automationTarget'
import type { Automation, AutomationAction, AutomationStep } from '../../../shared/bridge/automations'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import type { Host } from '../../host'

/**
 * Returns automations with the current names of their TVs, walls, scenes and collections. The stored names are from the
 * time at which the automation was last edited. They are only kept for what this computer doesn't know.
 */
export function withCurrentNames(
  { scenes, library, settings }: Pick<Host, 'scenes' | 'library' | 'settings'>,
  automations: readonly Automation[],
): Promise<Automation[]> {
  const { tv, walls } = settings.current()
  const tvName = (key: string | null) => {
    const saved = key && tv.selectedTVs.find((one) => tvKeyOf(one) === key)
    return saved ? tvNameOf(saved) : null
  }

  const namesIn = (step: AutomationStep, target: string | null) => {
    switch (step.type) {
      case 'show-scene':
        return { sceneName: scenes.get(step.params.sceneId)?.name || step.params.sceneName }
      case 'sync-collection':
      case 'display-specific-artwork': {
        const { collectionId, collectionName } = step.params
        return { collectionName: library.findStoredCollectionName(collectionId) || collectionName }
      }
      case 'display-random-artwork': {
        const { collectionIds, collectionNames = [] } = step.params
        const names = collectionIds?.flatMap(
          (id, place) => library.findStoredCollectionName(id) || (collectionNames[place] ?? []),
        )
        return { ...(names && { collectionNames: names }), tvName: target || step.params.tvName }
      }
      default:
        return {}
    }
  }

  const withNames = async (automation: Automation): Promise<Automation> => {
    const { action, targetType, targetDeviceKey, targetTvName } = automation
    if (stepsOf(action).length === 0) return automation
    const target = multiTvTargetOf(action)
    const singleTv = tvName(targetType === 'specific-tv' ? targetDeviceKey : tv.primaryTvKey)
    const named = await withStepsChanged(
      action,
      async (step) =>
        ({
          ...step,
          params: { ...step.params, ...namesIn(step, target ? 'each TV' : singleTv) },
        }) as AutomationStep,
    )
    const wall = target?.kind === 'wall' && walls.find(({ id }) => id === target.wallId)
    const params = { ...named.params, ...(wall && { target: { ...target, wallName: wall.name } }) }
    return {
      ...automation,
      action: { ...named, params } as AutomationAction,
      targetTvName: (targetType === 'specific-tv' && singleTv) || targetTvName,
    }
  }
  return Promise.all(automations.map(withNames))
}
