import type { Schedule } from '../../shared/bridge/automations'
import type { SessionUser } from '../../shared/bridge/settings'
import { isObject, type JsonObject } from '../../shared/jsonObject'
import { normalizeSchedule, trimmed } from './scheduleRecord'

interface UserBucket {
  ownerUserId: string
  ownerEmail: string | null
  schedules: Schedule[]
}

/** All automations: those of this computer, and those of each account that was signed in here. */
export interface SchedulerState {
  deviceSchedules: Schedule[]
  users: Record<string, UserBucket>
  /**
   * The runs that were under way on this computer when the last one began: when each began, by the automation's id.
   * After a crash, this shows which runs were interrupted here, and not on another computer.
   */
  begunRuns?: Record<string, string>
}

/**
 * Reads the stored state. Earlier versions stored this computer's automations in the list of the user who made them.
 * They move to `deviceSchedules`.
 */
export function normalizeState(value: unknown): SchedulerState {
  const { deviceSchedules, users, begunRuns } = isObject(value) ? value : {}
  const own = new Map<string, Schedule>()
  const addOwn = (record: unknown) => {
    const schedule = asLocalSchedule(record)
    const known = own.get(schedule.id)
    if (!known || Date.parse(schedule.updatedAt) >= Date.parse(known.updatedAt))
      own.set(schedule.id, schedule)
  }
  recordsOf(deviceSchedules).forEach(addOwn)

  const buckets: Record<string, UserBucket> = {}
  for (const [key, bucket] of Object.entries(isObject(users) ? users : {})) {
    const ownerUserId = key.trim()
    if (!ownerUserId) continue
    const { ownerEmail: email, schedules: records } = isObject(bucket) ? bucket : {}
    const ownerEmail = trimmed(email)
    const schedules = recordsOf(records).flatMap((record) => {
      const schedule = normalizeSchedule(owned(record, ownerUserId, ownerEmail))
      if (schedule.storageScope === 'account') return [schedule]
      addOwn(schedule)
      return []
    })
    buckets[ownerUserId] = { ownerUserId, ownerEmail, schedules }
  }
  return {
    deviceSchedules: [...own.values()],
    users: buckets,
    ...(isObject(begunRuns) && { begunRuns: begunRuns as Record<string, string> }),
  }
}

const recordsOf = (list: unknown): JsonObject[] => (Array.isArray(list) ? list.filter(isObject) : [])

const owned = (record: JsonObject, ownerUserId: string, ownerEmail: string | null) => ({
  ...record,
  ownerUserId: record.ownerUserId || ownerUserId,
  ownerEmail: record.ownerEmail || ownerEmail,
})

/** Converts a record to an automation of this computer, which every user sees. */
export const asLocalSchedule = (record: unknown): Schedule =>
  normalizeSchedule({
    ...(isObject(record) ? record : {}),
    ownerUserId: null,
    ownerEmail: null,
    storageScope: 'local',
  })

/** Converts a record to an automation of the user's account. */
export const asAccountSchedule = (record: unknown, user: SessionUser): Schedule =>
  normalizeSchedule({
    ...owned(isObject(record) ? record : {}, user.id, user.email),
    storageScope: 'account',
  })

export const accountSchedules = (state: SchedulerState, user: SessionUser | null): Schedule[] =>
  (user && state.users[user.id]?.schedules) || []

/** The automations that a user sees: those of this computer, then those of the account. */
export const visibleSchedules = (state: SchedulerState, user: SessionUser | null): Schedule[] => [
  ...state.deviceSchedules,
  ...accountSchedules(state, user),
]

export const withAccountSchedules = (
  state: SchedulerState,
  { id, email }: SessionUser,
  schedules: Schedule[],
): SchedulerState => {
  const ownerEmail = email || state.users[id]?.ownerEmail || null
  return { ...state, users: { ...state.users, [id]: { ownerUserId: id, ownerEmail, schedules } } }
}

/** Replaces an automation that the user sees, or removes it if `next` is null. Other users' automations stay. */
export function withSchedule(
  state: SchedulerState,
  user: SessionUser | null,
  id: string,
  next: Schedule | null,
): SchedulerState {
  const replaced = (list: Schedule[]) => list.flatMap((one) => (one.id === id ? (next ?? []) : one))
  if (state.deviceSchedules.some((one) => one.id === id)) {
    return { ...state, deviceSchedules: replaced(state.deviceSchedules) }
  }
  return user ? withAccountSchedules(state, user, replaced(accountSchedules(state, user))) : state
}
