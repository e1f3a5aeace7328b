import { isDeepStrictEqual } from 'node:util'
import { hasOneTimeRunStarted } from '../../../shared/automations/automationTiming'
import type { Automation, AutomationAction } from '../../../shared/bridge/automations'
import { isObject } from '../../../shared/jsonObject'
import { normalizeAutomation } from './automationRecord'

const timing = ['scheduled', 'runType', 'oneTimeAt', 'cronExpression'] as const

/**
 * Completes a user's changes to a one-time automation that has run, and was therefore switched off. If the user has
 * chosen a new time, the automation is switched on again. If the user has clicked "Enable", it also runs at once. After
 * other changes, it stays off.
 */
export function withEnabledAndOneTimeCorrected(
  current: Automation,
  changes: Partial<Automation>,
  now: number,
): Partial<Automation> {
  const next = { ...current, ...changes }
  const hasRun = hasOneTimeRunStarted(current, now)
  const wouldBeDone = hasOneTimeRunStarted(next, now)
  if (!hasRun && !wouldBeDone) return changes
  const isRetimed = timing.some((field) => next[field] !== current[field])
  const isEnabled = changes.enabled === true && !current.enabled && changes.oneTimeAt === undefined
  if (!isRetimed && !isEnabled) return 'enabled' in changes ? { ...changes, enabled: false } : changes
  // A one-time automation whose time is before its last run counts as done. Such a time is replaced by the current
  // time, so that the automation runs at once.
  const earliest = Math.max(now, Date.parse(current.lastRunAt ?? '') + 1)
  return {
    ...changes,
    ...(hasRun && { enabled: true, completedAt: null }),
    ...(wouldBeDone && { oneTimeAt: new Date(earliest).toISOString() }),
  }
}

/** What an automation does, and on which TVs. */
const definition = ['action', 'targetType', 'targetDeviceKey'] as const

/**
 * Completes a user's changes. If they change what the automation does or on which TV, the last run's error is removed:
 * the changes may have solved the problem, or it was a problem of the earlier TV, such as a full storage.
 */
export function withErrorRemovedIfRedefined(
  current: Automation,
  changes: Partial<Automation>,
): Partial<Automation> {
  const isRedefined = definition.some(
    (field) => field in changes && !isDeepStrictEqual(changes[field], current[field]),
  )
  return isRedefined ? { ...changes, lastError: null } : changes
}

/**
 * Removes `target: null` and `spread: null` from an action's parameters. The window sends these nulls to remove the
 * stored values. In stored automations, also those of the account and the phone app, the parameters are missing
 * instead.
 */
export function withNullTargetAndSpreadRemoved(action: AutomationAction): AutomationAction {
  const isKept = ([name, value]: [string, unknown]) =>
    value !== null || (name !== 'target' && name !== 'spread')
  const params = Object.fromEntries(Object.entries(action.params).filter(isKept))
  return { ...action, params } as AutomationAction
}

/**
 * Returns the automation with these changes. Its id, owner, storage place and date of creation stay. The parameters of
 * its action are merged: those that `changes` doesn't contain keep their values.
 */
export function withEditableFieldsMerged(current: Automation, changes: Partial<Automation>): Automation {
  const { id, ownerUserId, ownerEmail, storageScope, createdAt } = current
  return normalizeAutomation({
    ...current,
    ...changes,
    action: withNullTargetAndSpreadRemoved({
      ...current.action,
      ...changes.action,
      params: { ...current.action.params, ...changes.action?.params },
    } as AutomationAction),
    id,
    ownerUserId,
    ownerEmail,
    storageScope,
    createdAt,
  })
}

export type ReferencedKind = 'collection' | 'scene' | 'wall'

/** Replaces the id of a collection, scene or wall everywhere in an action, also in its stored pictures. */
export function actionWithIdReplaced(
  action: AutomationAction,
  kind: ReferencedKind,
  oldId: string,
  newId: string,
): AutomationAction {
  const withIdReplaced = (value: unknown, name?: string): unknown => {
    if (Array.isArray(value)) return value.map((one) => withIdReplaced(one, name))
    if (isObject(value)) {
      return Object.fromEntries(
        Object.entries(value).map(([key, member]) => [key, withIdReplaced(member, key)]),
      )
    }
    return (name === `${kind}Id` || name === `${kind}Ids`) && value === oldId ? newId : value
  }
  return withIdReplaced(action) as AutomationAction
}
