import {
  formatDateTimeLabel,
  formatTimeWithForeignZone,
  intervalLabel,
  parseCronExpression,
  weekdaysLabel,
} from '../../../shared/automations/automationTiming'
import type { Automation } from '../../../shared/bridge/automations'

export type TimedAutomation = Partial<
  Pick<Automation, 'runType' | 'scheduled' | 'cronExpression' | 'oneTimeAt' | 'scheduleConfig' | 'timezone'>
>

/**
 * When an automation runs, like "Every day 9:00 AM", short enough for the tray menu. Times are written as usual in the
 * user's country. The window has a longer text.
 */
export function shortTimingText(automation: TimedAutomation, locale?: string): string {
  const { scheduled, oneTimeAt, cronExpression, scheduleConfig, timezone } = automation
  const runType = automation.runType || (oneTimeAt ? 'one-time' : cronExpression ? 'recurring' : 'manual')
  if (runType === 'manual' || scheduled === false) return 'Manual'
  if (runType === 'one-time') return formatDateTimeLabel(oneTimeAt, locale) || 'One time'

  const timing = scheduleConfig ?? parseCronExpression(cronExpression)
  const time = formatTimeWithForeignZone(timing.time, timezone, locale)
  switch (timing.scheduleKind) {
    case 'interval':
      return intervalLabel(timing.intervalMinutes)
    case 'hourly':
      return 'Every hour'
    case 'weekly':
      return `${weekdaysLabel(timing)} ${time}`
    default:
      return `Every day ${time}`
  }
}
