import type { Automation } from '../../../shared/bridge/automations'
import type { SessionUser } from '../../../shared/bridge/settings'
import { isObject, type JsonObject } from '../../../shared/jsonObject'
import { trimmedOrNull } from '../../../shared/trimmedOrNull'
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
   * automation's id, the value is the time at which its run began. A run stays in this list after it has ended. After a
   * crash, a run was interrupted if its automation's record doesn't say when it ended.
   */
  begunRuns?: Record<string, string>
  /**
   * The keys of the TVs that were saved at the last check. If a saved TV is missing here, it was added again, so its
   * automations are switched on again. Missing in earlier versions.
   */
  savedTvKeys?: readonly string[]
}

/**
 * Reads the stored state. Earlier versions stored this computer's automations in the list of the user who made them.
 * This function moves them to `deviceSchedules`.
 */
export function normalizeSchedulerState(value: unknown): SchedulerState {
  const { deviceSchedules, users, begunRuns, savedTvKeys } = isObject(value) ? value : {}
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
      const automation = normalizeAutomation(withOwnerIfMissing(record, ownerUserId, ownerEmail))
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
    ...(Array.isArray(savedTvKeys) && { savedTvKeys: savedTvKeys as string[] }),
  }
}

const recordsOf = (list: unknown): JsonObject[] => (Array.isArray(list) ? list.filter(isObject) : [])

const withOwnerIfMissing = (record: JsonObject, ownerUserId: string, ownerEmail: string | null) => ({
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

/** Converts a record to an automation of the account. If the record doesn't name its owner, it is `user`. */
export const asAccountAutomation = (record: unknown, user: SessionUser): Automation =>
  normalizeAutomation({
    ...withOwnerIfMissing(isObject(record) ? record : {}, user.id, user.email),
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

/**
 * Returns the state with this automation in place of its earlier record. The automation is then either in this
 * computer's list or in that of the user's account, never in both. Other users' automations stay.
 */
export function withAutomation(
  state: SchedulerState,
  user: SessionUser | null,
  automation: Automation,
): SchedulerState {
  const others = withoutAutomation(state, user, automation.id)
  const stored = (list: Automation[]) =>
    list.some(({ id }) => id === automation.id)
      ? list.map((one) => (one.id === automation.id ? automation : one))
      : [...list, automation]
  return user && automation.storageScope === 'account'
    ? withAccountAutomationsReplaced(others, user, stored(accountAutomations(state, user)))
    : { ...others, deviceSchedules: stored(state.deviceSchedules) }
}

/** Returns the state without an automation that the user sees. Other users' automations stay. */
export function withoutAutomation(
  state: SchedulerState,
  user: SessionUser | null,
  id: string,
): SchedulerState {
  const others = (list: Automation[]) => list.filter((automation) => automation.id !== id)
  return {
    ...(user ? withAccountAutomationsReplaced(state, user, others(accountAutomations(state, user))) : state),
    deviceSchedules: others(state.deviceSchedules),
  }
}
