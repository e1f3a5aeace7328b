/*
 * Writes what the scheduler does to the "scheduler-events" log and, in development, to the console
 * as well. Both loggers go through `writeEvent`, which adds the time and catches write errors. The
 * scheduler's logger takes its details from the caller, while a run's logger adds the same short
 * description of the automation to its events.
 */
import type { Automation } from '../../shared/bridge/automations'
import { isObject } from '../../shared/jsonObject'
import type { SavedTv } from '../../shared/bridge/settings'
import { messageOf } from '../../shared/messageOf'
import { tvNameOrNull } from '../../shared/tvName'
import type { ErrorLogService } from '../storage/errorLogService'

interface SchedulerEventDetails {
  schedule?: Partial<AutomationSummary>
  source?: string
  reason?: string
  error?: string
  [detail: string]: unknown
}

export type LogSchedulerEvent = (event: string, details?: SchedulerEventDetails) => void

type AutomationSummary = ReturnType<typeof summarizeAutomationForLog>

/**
 * Missing or empty values become null, so each summary has the same keys. `enabled` and
 * `scheduled` count as true unless they are stored as false.
 */
export const summarizeAutomationForLog = (automation: Partial<Automation>) => ({
  id: automation.id || null,
  name: automation.name || null,
  enabled: automation.enabled !== false,
  scheduled: automation.scheduled !== false,
  runType: automation.runType || null,
  cronExpression: automation.cronExpression || null,
  oneTimeAt: automation.oneTimeAt || null,
  completedAt: automation.completedAt || null,
  timezone: automation.timezone || null,
  targetType: automation.targetType || null,
  targetDeviceKey: automation.targetDeviceKey || null,
  actionType: automation.action?.type || null,
})

export function summarizeRunResultForLog(result: unknown): unknown {
  // A result that isn't an object, such as a text, is logged as it is; undefined becomes null.
  if (!isObject(result)) return result ?? null
  const { success, skipped, skippedDuplicate, reason } = result
  // The flags use `??` so that false stays false. With `||`, a failed run's `success: false` would
  // be logged as null.
  return {
    success: success ?? null,
    skipped: skipped ?? null,
    skippedDuplicate: skippedDuplicate ?? null,
    reason: reason ?? null,
    contentId: result.content_id || null,
    categoryId: result.category_id || null,
    artworkTitle: result.artworkTitle || null,
  }
}

/** Logs the scheduler's events: changes to automations, runs, and the reasons why an automation didn't run. */
export function createSchedulerLogger(
  errorLog: Pick<ErrorLogService, 'writeToLogFile'>,
  { isDevelopment = false } = {},
): LogSchedulerEvent {
  return (event, details = {}) => {
    writeEvent(errorLog, event, details)
    if (isDevelopment) console.log(consoleLine(event, details))
  }
}

export type LogRunEvent = (event: string, details?: { tv?: SavedTv; [detail: string]: unknown }) => void

/** Logs the events of one run on a TV, for example that the TV was connected. */
export function createRunLogger(
  errorLog: Pick<ErrorLogService, 'writeToLogFile'>,
  { id, name, cronExpression, timezone, targetType, action }: Automation,
): LogRunEvent {
  // Built once, so later events of this run still show the automation as it was when the logger
  // was created.
  const schedule = {
    id: id || null,
    name: name || null,
    cronExpression: cronExpression || null,
    timezone: timezone || null,
    targetType: targetType || null,
    actionType: action?.type || null,
  }
  // `tv` is taken out of the details, so that only the three fields from `describeTv` are logged
  // for it.
  return (event, { tv, ...details } = {}) =>
    writeEvent(errorLog, event, { schedule, ...details, tv: tv ? describeTv(tv) : null })
}

const describeTv = (tv: SavedTv) => ({
  name: tvNameOrNull(tv),
  ip: tv.ip || null,
  deviceId: tv.deviceKey || null,
})

function writeEvent(errorLog: Pick<ErrorLogService, 'writeToLogFile'>, event: string, details: object): void {
  // A log that can't be written must not stop an automation, so the error ends here.
  try {
    errorLog.writeToLogFile('scheduler-events', { timestamp: new Date().toISOString(), event, ...details })
  } catch (error) {
    console.error('[Scheduler] Failed to write scheduler event log:', messageOf(error))
  }
}

function consoleLine(
  event: string,
  { schedule: automation, source, reason, error }: SchedulerEventDetails,
): string {
  const { id, name, cronExpression, timezone } = automation ?? {}
  // Name "Dim" and id "a1" give ` "Dim" (a1)`, an id alone gives ` (a1)`, and neither gives
  // nothing.
  const named = name ? ` "${name}" (${id ?? 'unknown'})` : id ? ` (${id})` : ''
  // Each part brings its own leading space, so missing parts leave no gaps.
  const details = [
    source && ` source=${source}`,
    cronExpression && ` cron="${cronExpression}"`,
    timezone && ` tz=${timezone}`,
    reason && ` reason=${reason}`,
    error && ` error=${error}`,
  ]
  return `[Scheduler] ${event}${named}${details.filter(Boolean).join('')}`
}
