import type { Automation } from '../../shared/bridge/automations'
import type { SessionUser } from '../../shared/bridge/settings'
import { isObject, type JsonObject } from '../../shared/jsonObject'
import { trimmedOrNull } from '../../shared/trimmedOrNull'
import { normalizeAutomation } from './automationRecord'

interface UserBucket {
  ownerUserId: string
  ownerEmail: string | null
  schedules: Automation[]
}

/** All automations: those of this computer, and those of each account that was signed in here. */
export interface SchedulerState {
  deviceSchedules: Automation[]
  users: Record<string, UserBucket>
  /**
   * The runs that were under way on this computer when the latest run began, including that run. The key is the
   * automation's id, the value is the time at which its run began. Runs stay in this list after they have ended. So
   * after a crash, only those whose end isn't stored were interrupted.
   */
  begunRuns?: Record<string, string>
}

/**
 * Reads the stored state. Earlier versions stored this computer's automations in the list of the user who made them.
 * This function moves them to `deviceSchedules`.
 */
export function normalizeSchedulerState(value: unknown): SchedulerState {
  const { deviceSchedules, users, begunRuns } = isObject(value) ? value : {}
  const own = new Map<string, Automation>()
  const addOwn = (record: unknown) => {
    const automation = asLocalAutomation(record)
    const known = own.get(automation.id)
    if (!known || Date.parse(automation.updatedAt) >= Date.parse(known.updatedAt))
      own.set(automation.id, automation)
  }
  recordsOf(deviceSchedules).forEach(addOwn)

  const buckets: Record<string, UserBucket> = {}
  for (const [key, bucket] of Object.entries(isObject(users) ? users : {})) {
    const ownerUserId = key.trim()
    if (!ownerUserId) continue
    const { ownerEmail: email, schedules: records } = isObject(bucket) ? bucket : {}
    const ownerEmail = trimmedOrNull(email)
    const automations = recordsOf(records).flatMap((record) => {
      const automation = normalizeAutomation(withOwner(record, ownerUserId, ownerEmail))
      if (automation.storageScope === 'account') return [automation]
      addOwn(automation)
      return []
    })
    buckets[ownerUserId] = { ownerUserId, ownerEmail, schedules: automations }
  }
  return {
    deviceSchedules: [...own.values()],
    users: buckets,
    ...(isObject(begunRuns) && { begunRuns: begunRuns as Record<string, string> }),
  }
}

const recordsOf = (list: unknown): JsonObject[] => (Array.isArray(list) ? list.filter(isObject) : [])

const withOwner = (record: JsonObject, ownerUserId: string, ownerEmail: string | null) => ({
  ...record,
  ownerUserId: record.ownerUserId || ownerUserId,
  ownerEmail: record.ownerEmail || ownerEmail,
})

/** Converts a record to an automation of this computer, which every user sees. */
export const asLocalAutomation = (record: unknown): Automation =>
  normalizeAutomation({
    ...(isObject(record) ? record : {}),
    ownerUserId: null,
    ownerEmail: null,
    storageScope: 'local',
  })

/** Converts a record to an automation of the user's account. */
export const asAccountAutomation = (record: unknown, user: SessionUser): Automation =>
  normalizeAutomation({
    ...withOwner(isObject(record) ? record : {}, user.id, user.email),
    storageScope: 'account',
  })

export const accountAutomations = (state: SchedulerState, user: SessionUser | null): Automation[] =>
  (user && state.users[user.id]?.schedules) || []

/** The automations that a user sees: those of this computer, then those of the account. */
export const visibleAutomations = (state: SchedulerState, user: SessionUser | null): Automation[] => [
  ...state.deviceSchedules,
  ...accountAutomations(state, user),
]

export const withAccountAutomationsReplaced = (
  state: SchedulerState,
  { id, email }: SessionUser,
  automations: Automation[],
): SchedulerState => {
  const ownerEmail = email || state.users[id]?.ownerEmail || null
  return {
    ...state,
    users: { ...state.users, [id]: { ownerUserId: id, ownerEmail, schedules: automations } },
  }
}

/** Replaces an automation that the user sees, or removes it if `next` is null. Other users' automations stay. */
export function withAutomationReplaced(
  state: SchedulerState,
  user: SessionUser | null,
  id: string,
  next: Automation | null,
): SchedulerState {
  const replaced = (list: Automation[]) => list.flatMap((one) => (one.id === id ? (next ?? []) : one))
  if (state.deviceSchedules.some((one) => one.id === id)) {
    return { ...state, deviceSchedules: replaced(state.deviceSchedules) }
  }
  return user ? withAccountAutomationsReplaced(state, user, replaced(accountAutomations(state, user))) : state
}
