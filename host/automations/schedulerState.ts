import type { Schedule } from '../../shared/bridge/automations'
import type { SessionUser } from '../../shared/bridge/settings'
import { isObject, type JsonObject } from '../../shared/jsonObject'
import { normalizeSchedule, trimmed } from './scheduleRecord'

export interface UserBucket {
  ownerUserId: string
  ownerEmail: string | null
  schedules: Schedule[]
}

/** All automations: this computer's own, and those of each account that was signed in here. */
export interface SchedulerState {
  deviceSchedules: Schedule[]
  users: Record<string, UserBucket>
}

/** Earlier versions kept this computer's automations with the user who made them. They come out of there. */
export function normalizeState(value: unknown): SchedulerState {
  const { deviceSchedules, users } = isObject(value) ? value : {}
  const own = new Map<string, Schedule>()
  const addOwn = (record: unknown) => {
    const schedule = asOwn(record)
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
  return { deviceSchedules: [...own.values()], users: buckets }
}

const recordsOf = (list: unknown): JsonObject[] => (Array.isArray(list) ? list.filter(isObject) : [])

const owned = (record: JsonObject, ownerUserId: string, ownerEmail: string | null) => ({
  ...record,
  ownerUserId: record.ownerUserId || ownerUserId,
  ownerEmail: record.ownerEmail || ownerEmail,
})

/** An automation that stays on this computer, whoever is signed in. */
export const asOwn = (record: unknown): Schedule =>
  normalizeSchedule({
    ...(isObject(record) ? record : {}),
    ownerUserId: null,
    ownerEmail: null,
    storageScope: 'local',
  })

/** An automation as the account sends it. */
export const asAccounts = (record: unknown, user: SessionUser): Schedule =>
  normalizeSchedule({
    ...owned(isObject(record) ? record : {}, user.id, user.email),
    storageScope: 'account',
  })

export const accountSchedules = (state: SchedulerState, user: SessionUser | null): Schedule[] =>
  (user && state.users[user.id]?.schedules) || []

/** What a user sees: this computer's automations, then those of their account. */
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

/** Replaces one visible automation; null takes it out. Another user's record with this id stays. */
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
