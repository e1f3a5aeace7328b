import type { Automation, AutomationAction, AutomationStep, AutomationTarget } from './bridge/automations'
import type { TvKey } from './tvKeys'

export const SEQUENCE_ACTION = 'sequence'
export const SCENE_ACTION = 'show-scene'

/**
 * Where an automation runs. A single TV is stored in fields of the automation's record, a wall or all TVs in the
 * parameters of its action.
 */
type StoredTarget =
  AutomationTarget | { kind: 'tv'; tvKey: string; name: string | null } | { kind: 'primary' }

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

/** Returns the action's target if it is a wall or all TVs. Null for an action that runs on a single TV. */
export function wallOrAllTvsOf(action: Automation['action'] | null | undefined): AutomationTarget | null {
  const target = action?.params?.target
  if (target?.kind === 'wall' && target.wallId) {
    return { kind: 'wall', wallId: String(target.wallId), wallName: target.wallName || null }
  }
  return target?.kind === 'all' ? { kind: 'all' } : null
}

export function readTarget({
  action,
  targetType,
  targetDeviceKey,
  targetTvName,
}: Pick<Automation, 'action' | 'targetType' | 'targetDeviceKey' | 'targetTvName'>): StoredTarget {
  const multiTarget = wallOrAllTvsOf(action)
  if (multiTarget) return multiTarget
  return targetType === 'specific-tv' && targetDeviceKey
    ? { kind: 'tv', tvKey: targetDeviceKey, name: targetTvName || null }
    : { kind: 'primary' }
}

/** Scenes are shown on their own TVs, so an automation that only shows scenes needs no target. */
export const showsOnlyScenes = (steps: readonly { type: string }[]): boolean =>
  steps.length > 0 && steps.every(({ type }) => type === SCENE_ACTION)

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
export function findTvsOfAutomation(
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
  const tvs = [...(showsOnlyScenes(steps) ? [] : ofTarget()), ...ofScenes.map(({ tvKey }) => tvKey)]
  return [...new Set(tvs)].filter((tv): tv is TvKey => Boolean(tv))
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''
