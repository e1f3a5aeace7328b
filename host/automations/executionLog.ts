import type { Automation } from '../../shared/bridge/automations'
import type { SavedTv } from '../../shared/bridge/settings'
import { messageOf } from '../../shared/messageOf'
import { tvNameOrNull } from '../../shared/tvName'
import type { ErrorLogService } from '../storage/errorLogService'

export type LogExecution = (event: string, details?: { tv?: SavedTv; [detail: string]: unknown }) => void

/**
 * Returns a function that logs what happens during a run. It writes to the same file as the scheduler's log
 * (`schedulerLog.ts`).
 */
export function createExecutionLogger(
  errorLog: Pick<ErrorLogService, 'writeToLogFile'>,
  { id, name, cronExpression, timezone, targetType, action }: Automation,
): LogExecution {
  const automation = {
    id: id || null,
    name: name || null,
    cronExpression: cronExpression || null,
    timezone: timezone || null,
    targetType: targetType || null,
    actionType: action?.type || null,
  }
  return (event, { tv, ...details } = {}) => {
    try {
      errorLog.writeToLogFile('scheduler-events', {
        timestamp: new Date().toISOString(),
        event,
        schedule: automation,
        ...details,
        tv: tv ? describeTv(tv) : null,
      })
    } catch (error) {
      console.error('[Scheduler] Failed to write the execution log:', messageOf(error))
    }
  }
}

const describeTv = (tv: SavedTv) => ({
  name: tvNameOrNull(tv),
  ip: tv.ip || null,
  deviceId: tv.deviceKey || null,
})
