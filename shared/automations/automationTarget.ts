import { SCENE_ACTION, stepsOf } from './automationActions'
import type { Automation, AutomationTarget } from '../bridge/automations'
import type { TvKey } from '../tvKeys'

/**
 * Where an automation runs. A single TV is stored in fields of the automation's record, a wall or all TVs in the
 * parameters of its action.
 */
type StoredTarget =
  AutomationTarget | { kind: 'tv'; tvKey: string; name: string | null } | { kind: 'primary' }

/** Returns the action's target if it is a wall or all TVs. Null for an action that runs on a single TV. */
export function multiTvTargetOf(action: Automation['action'] | null | undefined): AutomationTarget | null {
  const target = action?.params?.target
  if (target?.kind === 'wall' && target.wallId) {
    return { kind: 'wall', wallId: String(target.wallId), wallName: target.wallName || null }
  }
  return target?.kind === 'all' ? { kind: 'all' } : null
}

/** Returns where an automation runs: on one TV, on the primary TV, on a wall or on all TVs. */
export function readTarget({
  action,
  targetType,
  targetDeviceKey,
  targetTvName,
}: Pick<Automation, 'action' | 'targetType' | 'targetDeviceKey' | 'targetTvName'>): StoredTarget {
  const multiTarget = multiTvTargetOf(action)
  if (multiTarget) return multiTarget
  return targetType === 'specific-tv' && targetDeviceKey
    ? { kind: 'tv', tvKey: targetDeviceKey, name: targetTvName || null }
    : { kind: 'primary' }
}

interface TvsWallsAndScenes {
  tvKeys: readonly (TvKey | null)[]
  primaryTvKey: TvKey | null
  walls: readonly { id: string; panels: readonly { tvKey: TvKey }[] }[]
  findScene(id: string): { items: readonly { tvKey: TvKey }[] } | null | undefined
}

/**
 * The TVs on which an automation works. A step that shows a scene uses the scene's TVs, and any other step uses the
 * automation's target.
 */
export function findTvKeysOfAutomation(
  automation: Automation,
  { tvKeys, primaryTvKey, walls, findScene }: TvsWallsAndScenes,
): TvKey[] {
  const steps = stepsOf(automation.action)
  const target = readTarget(automation)
  const ofTarget = () => {
    if (target.kind === 'tv') return [target.tvKey]
    if (target.kind === 'primary') return [primaryTvKey]
    if (target.kind === 'all') return tvKeys
    return (walls.find(({ id }) => id === target.wallId)?.panels ?? []).map(({ tvKey }) => tvKey)
  }
  const ofScenes = steps.flatMap((step) =>
    step.type === SCENE_ACTION ? (findScene(step.params.sceneId)?.items ?? []) : [],
  )
  const usesTarget = steps.some(({ type }) => type !== SCENE_ACTION)
  const tvs = [...(usesTarget ? ofTarget() : []), ...ofScenes.map(({ tvKey }) => tvKey)]
  return [...new Set(tvs)].filter((tv): tv is TvKey => Boolean(tv))
}
