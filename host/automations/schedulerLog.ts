import type { Schedule } from '../../shared/bridge/automations'
import { isObject } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import type { ErrorLogService } from '../storage/errorLogService'

interface SchedulerEventDetails {
  schedule?: Partial<ScheduleSummary>
  source?: string
  reason?: string
  error?: string
  [detail: string]: unknown
}

export type LogSchedulerEvent = (event: string, details?: SchedulerEventDetails) => void

type ScheduleSummary = ReturnType<typeof summarizeScheduleForLog>

export const summarizeScheduleForLog = (schedule: Partial<Schedule>) => ({
  id: schedule.id || null,
  name: schedule.name || null,
  enabled: schedule.enabled !== false,
  scheduled: schedule.scheduled !== false,
  runType: schedule.runType || null,
  cronExpression: schedule.cronExpression || null,
  oneTimeAt: schedule.oneTimeAt || null,
  completedAt: schedule.completedAt || null,
  timezone: schedule.timezone || null,
  targetType: schedule.targetType || null,
  targetDeviceKey: schedule.targetDeviceKey || null,
  actionType: schedule.action?.type || null,
})

/** The result of a run for the log, without the pictures. */
export function summarizeScheduleResult(result: unknown): unknown {
  if (!isObject(result)) return result ?? null
  const { success, skipped, skippedDuplicate, reason } = result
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
export function schedulerLog(
  errorLog: Pick<ErrorLogService, 'writeToLogFile'>,
  { isDevelopment = false } = {},
): LogSchedulerEvent {
  return (event, details = {}) => {
    try {
      errorLog.writeToLogFile('scheduler-events', { timestamp: new Date().toISOString(), event, ...details })
    } catch (error) {
      console.error('[Scheduler] Failed to write scheduler event log:', messageOf(error))
    }
    if (isDevelopment) console.log(consoleLine(event, details))
  }
}

function consoleLine(event: string, { schedule, source, reason, error }: SchedulerEventDetails): string {
  const { id, name, cronExpression, timezone } = schedule ?? {}
  const named = name ? ` "${name}" (${id ?? 'unknown'})` : id ? ` (${id})` : ''
  const details = [
    source && ` source=${source}`,
    cronExpression && ` cron="${cronExpression}"`,
    timezone && ` tz=${timezone}`,
    reason && ` reason=${reason}`,
    error && ` error=${error}`,
  ]
  return `[Scheduler] ${event}${named}${details.filter(Boolean).join('')}`
}
