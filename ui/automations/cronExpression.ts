import type { ScheduleConfig } from '../../shared/bridge/automations'

export type RecurringConfig = Exclude<ScheduleConfig, { scheduleKind: 'one-time' }>

const monday = { weekday: '1', weekdays: ['1'] }

/** Reads the cron texts that the window writes; whatever else there is counts as daily. */
export function parseCronExpression(text: string | null | undefined): RecurringConfig {
  const fields = (text ?? '').trim().split(/\s+/)
  const [minute = '', hour = '', day, month, weekday = ''] = fields
  if (fields.length !== 5) return { scheduleKind: 'daily', time: '09:00', ...monday }

  const isEveryDay = day === '*' && month === '*'
  const interval = minute === '0' ? '60' : /^\*\/(\d+)$/.exec(minute)?.[1]
  if (interval && hour === '*' && isEveryDay && weekday === '*') {
    return { scheduleKind: 'interval', intervalMinutes: interval, time: '00:00', ...monday }
  }
  const time = `${hour.padStart(2, '0')}:${minute.padStart(2, '0')}`
  if (!isEveryDay || weekday === '*') return { scheduleKind: 'daily', time, ...monday }
  const weekdays = weekday
    .split(',')
    .map((one) => one.trim())
    .filter(Boolean)
  return weekdays.length
    ? { scheduleKind: 'weekly', time, weekday: weekdays[0]!, weekdays }
    : { scheduleKind: 'weekly', time, ...monday }
}
