/*
 * Turns the timing of an automation into a short text such as "Mon, Wed, Fri 8:30 AM". The type of
 * run is settled first. What is neither manual nor one-time goes through parseTrayScheduleConfig,
 * which brings a stored configuration or a cron text into one common form. The formatters then
 * read that form and put a default or a vaguer wording in place of parts they can't read.
 */
import type { Schedule } from '../../../shared/bridge/automations'

/** By the day's number in a cron text. */
export const TRAY_WEEKDAY_LABELS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']

/** The window's account of the timing, or what the cron text says about it. */
interface Timing {
  scheduleKind?: string
  intervalMinutes?: string
  time?: string
  weekday?: string
  weekdays?: string[]
}

export type TimedSchedule = Partial<
  Pick<Schedule, 'runType' | 'scheduled' | 'cronExpression' | 'oneTimeAt' | 'scheduleConfig'>
>

/** When an automation runs, in a few words and in the user's own way of writing times. */
export function formatScheduleTrayTiming(schedule: TimedSchedule, locale?: string): string {
  const { scheduled, oneTimeAt, cronExpression } = schedule
  // A record without a run type is judged by its data, and a one-time date outranks a cron text.
  const runType = schedule.runType || (oneTimeAt ? 'one-time' : cronExpression ? 'recurring' : 'manual')
  if (runType === 'manual' || scheduled === false) return 'Manual'
  if (runType === 'one-time') return formatMoment(new Date(oneTimeAt ?? ''), locale)

  const timing = parseTrayScheduleConfig(schedule)
  const time = formatTime(timing.time, locale)
  switch (timing.scheduleKind) {
    case 'interval':
      // Text such as "soon" becomes NaN, which fails the comparison in formatInterval and so reads
      // "Every hour".
      return formatInterval(Number(timing.intervalMinutes))
    case 'hourly':
      return 'Every hour'
    case 'weekly':
      return `${formatDays(timing)} ${time}`
    default:
      return `Every day ${time}`
  }
}

export function parseTrayScheduleConfig({ scheduleConfig, cronExpression = '' }: TimedSchedule): Timing {
  if (scheduleConfig && typeof scheduleConfig === 'object') return scheduleConfig
  const fields = cronExpression.trim().split(/\s+/)
  const [minute, hour, dayOfMonth, month, dayOfWeek] = fields
  if (fields.length !== 5 || !minute || !hour) return { scheduleKind: 'daily', time: '09:00' }

  if ([hour, dayOfMonth, month, dayOfWeek].every((field) => field === '*')) {
    const interval = /^\*\/(\d+)$/.exec(minute)?.[1] ?? (minute === '0' ? '60' : null)
    if (interval) return { scheduleKind: 'interval', intervalMinutes: interval }
  }
  const time = `${hour.padStart(2, '0')}:${minute.padStart(2, '0')}`
  if (dayOfMonth !== '*' || month !== '*' || dayOfWeek === '*') return { scheduleKind: 'daily', time }
  return { scheduleKind: 'weekly', time, weekdays: dayOfWeek!.split(',').filter(Boolean) }
}

function formatMoment(date: Date, locale?: string): string {
  if (Number.isNaN(date.getTime())) return 'One time'
  return date.toLocaleString(locale, { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })
}

const formatInterval = (minutes: number): string =>
  minutes > 0 && minutes !== 60 ? `Every ${minutes} min` : 'Every hour'

function formatDays({ weekdays, weekday }: Timing): string {
  const days = weekdays?.length ? weekdays : [weekday || '1']
  // A day without a label adds no name: "7" is past the end of the list, and "1-5" is looked up as
  // -1. If no name is left, the text is "Selected days".
  const names = days.flatMap((day) => TRAY_WEEKDAY_LABELS[wholeNumber(day) ?? -1] ?? [])
  return names.join(', ') || 'Selected days'
}

function formatTime(time = '09:00', locale?: string): string {
  // "noon" holds no number and has no second part, so both values become 0 and the text shows
  // midnight.
  const [hour = 0, minute = 0] = time.split(':').map((part) => wholeNumber(part) ?? 0)
  // Any day on which no clock is changed.
  const moment = new Date(2000, 0, 1, hour, minute)
  return moment.toLocaleTimeString(locale, { hour: 'numeric', minute: '2-digit' })
}

/** Null for "1-5" and everything else that is more, or less, than one number. */
function wholeNumber(text: unknown): number | null {
  const digits = /^\s*(\d+)\s*$/.exec(String(text))?.[1]
  return digits === undefined ? null : Number(digits)
}
