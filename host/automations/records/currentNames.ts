import { stepsOf, withStepsChanged } from '../../../shared/automations/automationActions'
import { multiTvTargetOf } from '../../../shared/automations/automationTarget'
import type {
  Automation,
  AutomationAction,
  AutomationStep,
  RandomArtworkStep,
  ShowSceneStep,
  SpecificArtworkStep,
} from '../../../shared/bridge/automations'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import type { Host } from '../../host'

/**
 * Returns automations with the current names of their TVs, walls, scenes and collections. The stored names are from the
 * time at which the automation was last edited. A stored name is kept only if this computer doesn't have the TV, wall,
 * scene or collection.
 */
export function withCurrentNames(
  { scenes, library, settings }: Pick<Host, 'scenes' | 'library' | 'settings'>,
  automations: readonly Automation[],
): Promise<Automation[]> {
  const { tv, walls } = settings.current()
  const findTvName = (key: string | null) => {
    const saved = key && tv.selectedTVs.find((one) => tvKeyOf(one) === key)
    return saved ? tvNameOf(saved) : null
  }

  // All types of steps use the same names for these parameters, so a new type needs no code here.
  const namesIn = (params: AutomationStep['params'], targetName: string | null) => {
    const { sceneId, sceneName, collectionId, collectionName, collectionIds, collectionNames, tvName } =
      params as Partial<ShowSceneStep['params'] & SpecificArtworkStep['params'] & RandomArtworkStep['params']>
    const nameOf = (id: string) => library.findStoredCollectionName(id)
    return {
      ...(sceneId && { sceneName: scenes.get(sceneId)?.name || sceneName }),
      ...(collectionId && { collectionName: nameOf(collectionId) || collectionName }),
      ...(collectionIds && {
        collectionNames: collectionIds.flatMap((id, place) => nameOf(id) || (collectionNames?.[place] ?? [])),
      }),
      ...(tvName !== undefined && { tvName: targetName || tvName }),
    }
  }

  const withNames = async (automation: Automation): Promise<Automation> => {
    const { action, targetType, targetDeviceKey, targetTvName } = automation
    if (stepsOf(action).length === 0) return automation
    const target = multiTvTargetOf(action)
    const singleTv = findTvName(targetType === 'specific-tv' ? targetDeviceKey : tv.primaryTvKey)
    const named = await withStepsChanged(
      action,
      async (step) =>
        ({
          ...step,
          params: { ...step.params, ...namesIn(step.params, target ? 'each TV' : singleTv) },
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
