import { randomUUID } from 'node:crypto'
import { showsFilesOfThisComputer } from '../../../shared/automations/automationPictures'
import type {
  RunType,
  Automation,
  AutomationAction,
  ScheduleConfig,
} from '../../../shared/bridge/automations'
import { isObject } from '../../../shared/jsonObject'
import { trimmedOrNull } from '../../../shared/trimmedOrNull'

/**
 * An automation from the disk, the window or the account. Any version of Orvella may have written it, so fields can be
 * missing or invalid.
 */
type AutomationDraft = { readonly [Field in keyof Automation]?: unknown }

const runTypes: readonly unknown[] = ['manual', 'recurring', 'one-time'] satisfies RunType[]
export const targetTypes: readonly unknown[] = [
  'primary-tv',
  'specific-tv',
] satisfies Automation['targetType'][]

/**
 * Replaces missing and invalid fields by defaults, and removes fields that this version of Orvella doesn't know. The
 * result has the same `params` object as `record`, so don't change that object.
 */
export function normalizeAutomation(record: unknown): Automation {
  const given: AutomationDraft = isObject(record) ? record : {}
  const now = new Date().toISOString()
  const inferred = inferRunType(given)
  const scheduled = typeof given.scheduled === 'boolean' ? given.scheduled : inferred !== 'manual'
  const timezone = trimmedOrNull(given.timezone)
  const targetType = trimmedOrNull(given.targetType)
  const action = normalizeAction(given.action)
  return {
    id: given.id ? String(given.id) : randomUUID(),
    ownerUserId: trimmedOrNull(given.ownerUserId),
    ownerEmail: trimmedOrNull(given.ownerEmail),
    name: trimmedOrNull(given.name) ?? 'Untitled Automation',
    enabled: given.enabled !== false,
    scheduled,
    runType: scheduled ? inferred : 'manual',
    cronExpression: trimmedOrNull(given.cronExpression) ?? '',
    oneTimeAt: trimmedOrNull(given.oneTimeAt),
    timezone: timezone && isValidTimezone(timezone) ? timezone : getSystemTimezone(),
    targetType: (targetTypes.includes(targetType) ? targetType : 'primary-tv') as Automation['targetType'],
    targetDeviceKey: trimmedOrNull(given.targetDeviceKey),
    targetTvName: trimmedOrNull(given.targetTvName),
    action,
    scheduleConfig: isObject(given.scheduleConfig)
      ? (given.scheduleConfig as unknown as ScheduleConfig)
      : null,
    storageScope: isStorageScope(given.storageScope)
      ? given.storageScope
      : showsFilesOfThisComputer(action)
        ? 'local'
        : 'account',
    createdAt: valueOrNull(given.createdAt) ?? now,
    updatedAt: valueOrNull(given.updatedAt) ?? now,
    completedAt: valueOrNull(given.completedAt),
    lastRunAt: valueOrNull(given.lastRunAt),
    lastRunStatus: valueOrNull(given.lastRunStatus),
    lastError: valueOrNull(given.lastError),
    lastRunFinishedAt: valueOrNull(given.lastRunFinishedAt),
  }
}

function inferRunType({ runType, oneTimeAt, cronExpression }: AutomationDraft): RunType {
  if (runTypes.includes(runType)) return runType as RunType
  return oneTimeAt ? 'one-time' : cronExpression ? 'recurring' : 'manual'
}

/**
 * A cache that says for each time zone whether it is valid. Checking a zone takes as long as reading the rest of an
 * automation's record, and most automations share a few zones.
 */
const knownTimezones = new Map<string, boolean>()

function isValidTimezone(name: unknown): boolean {
  const timeZone = trimmedOrNull(name)
  if (!timeZone) return false
  const known = knownTimezones.get(timeZone) ?? isAcceptedByIntl(timeZone)
  knownTimezones.set(timeZone, known)
  return known
}

function isAcceptedByIntl(timeZone: string): boolean {
  try {
    new Intl.DateTimeFormat('en', { timeZone })
    return true
  } catch {
    return false
  }
}

let systemTimezone: string | undefined

/** The computer's time zone when Orvella started. Node.js doesn't notice later changes, so the result is cached. */
export function getSystemTimezone(): string {
  if (!systemTimezone) {
    const { timeZone } = new Intl.DateTimeFormat().resolvedOptions()
    systemTimezone = isValidTimezone(timeZone) ? timeZone : 'UTC'
  }
  return systemTimezone
}

const normalizeAction = (action: unknown) =>
  ({
    type: isObject(action) && typeof action.type === 'string' ? action.type : '',
    params: isObject(action) && isObject(action.params) ? action.params : {},
  }) as unknown as AutomationAction

const isStorageScope = (value: unknown): value is Automation['storageScope'] =>
  value === 'account' || value === 'local'

/**
 * For dates and results of runs. Missing and empty values become null. Other values aren't checked, because no user
 * enters them.
 */
const valueOrNull = <T>(value: unknown): T | null => (value ? (value as T) : null)
