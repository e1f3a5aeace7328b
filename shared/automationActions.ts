import type { AutomationStep, AutomationTarget, Schedule } from './bridge/automations'

export const SEQUENCE_ACTION = 'sequence'
export const SCENE_ACTION = 'show-scene'

/** Where an automation runs. Its record has fields only for a single TV; a wall or all TVs are stored in the action. */
export type ScheduleTarget =
  AutomationTarget | { kind: 'tv'; tvKey: string; name: string | null } | { kind: 'primary' }

/** The steps of an action. Most actions have a single step. */
export function stepsOf(action: Schedule['action'] | null | undefined): AutomationStep[] {
  if (action?.type !== SEQUENCE_ACTION) return action?.type ? [action] : []
  const steps: unknown = action.params?.steps
  return Array.isArray(steps) ? steps.filter((step: AutomationStep | null) => isText(step?.type)) : []
}

export function readTarget({
  action,
  targetType,
  targetDeviceKey,
  targetTvName,
}: Pick<Schedule, 'action' | 'targetType' | 'targetDeviceKey' | 'targetTvName'>): ScheduleTarget {
  const target = action?.params?.target
  if (target?.kind === 'wall' && target.wallId) {
    return { kind: 'wall', wallId: String(target.wallId), wallName: target.wallName || null }
  }
  if (target?.kind === 'all') return { kind: 'all' }
  if (targetType === 'specific-tv' && targetDeviceKey) {
    return { kind: 'tv', tvKey: targetDeviceKey, name: targetTvName || null }
  }
  return { kind: 'primary' }
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''
