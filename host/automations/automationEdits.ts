import { hasRunOnce } from '../../shared/automationTiming'
import type { Automation, AutomationAction } from '../../shared/bridge/automations'
import { isObject } from '../../shared/jsonObject'
import { normalizeAutomation } from './automationRecord'

const timing = ['scheduled', 'runType', 'oneTimeAt', 'cronExpression'] as const

/**
 * Completes the changes to an automation, so that a one-time automation runs once for each date. After its run, a new
 * date starts it again, or the button "Enable", which stands for the present time. Other changes don't.
 */
export function withRunDecided(
  current: Automation,
  changes: Partial<Automation>,
  now: number,
): Partial<Automation> {
  const next = { ...current, ...changes }
  const hasRun = hasRunOnce(current, now)
  const wouldBeDone = hasRunOnce(next, now)
  if (!hasRun && !wouldBeDone) return changes
  const isRetimed = timing.some((field) => next[field] !== current[field])
  const isEnabled = changes.enabled === true && !current.enabled && changes.oneTimeAt === undefined
  if (!isRetimed && !isEnabled) return 'enabled' in changes ? { ...changes, enabled: false } : changes
  // A date before the last run would count as done, but the user has just chosen it.
  const earliest = Math.max(now, Date.parse(current.lastRunAt ?? '') + 1)
  return {
    ...changes,
    ...(hasRun && { enabled: true, completedAt: null }),
    ...(wouldBeDone && { oneTimeAt: new Date(earliest).toISOString() }),
  }
}

/** The automation with these changes. Parameters of its action that aren't among them stay. */
export function withChanges(current: Automation, changes: Partial<Automation>): Automation {
  const { id, ownerUserId, ownerEmail, storageScope, createdAt } = current
  return normalizeAutomation({
    ...current,
    ...changes,
    action: {
      ...current.action,
      ...changes.action,
      params: { ...current.action.params, ...changes.action?.params },
    },
    ...{ id, ownerUserId, ownerEmail, storageScope, createdAt },
  })
}

/** What automations name by its id. */
export type Named = 'collection' | 'scene' | 'wall'

/** The action with a new id of a collection, scene or wall. Stored pictures name their collection too. */
export function withIdMoved(
  action: AutomationAction,
  named: Named,
  from: string,
  to: string,
): AutomationAction {
  const move = (value: unknown, name?: string): unknown => {
    if (Array.isArray(value)) return value.map((one) => move(one, name))
    if (isObject(value)) {
      return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, move(member, key)]))
    }
    return (name === `${named}Id` || name === `${named}Ids`) && value === from ? to : value
  }
  return move(action) as AutomationAction
}
