import type { Automation, ScheduleConfig } from '../bridge/automations'

export type RecurringConfig = Exclude<ScheduleConfig, { scheduleKind: 'one-time' }>

/** The weekdays in the order of cron's numbers, in which Sunday is 0. */
export const weekdayOptions = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
].map((label, number) => ({ label, value: String(number) }))

const CLOCK_TOLERANCE_MS = 5 * 60_000

/**
 * Whether an automation has run since the planned time `due`. Ignores a last run that lies more than a few minutes in
 * the future: the computer's clock was wrong when that time was stored.
 */
export function hasRunSince({ lastRunAt }: Pick<Automation, 'lastRunAt'>, due: number, now: number): boolean {
  const begun = Date.parse(lastRunAt ?? '')
  return begun >= due && begun <= now + CLOCK_TOLERANCE_MS
}

/**
 * Whether a one-time automation has started its run. `enabled` doesn't show this, because a paused automation isn't
 * enabled either.
 */
export const hasOneTimeRunStarted = (
  automation: Pick<Automation, 'runType' | 'oneTimeAt' | 'lastRunAt'>,
  now = Date.now(),
): boolean =>
  automation.runType === 'one-time' && hasRunSince(automation, Date.parse(automation.oneTimeAt ?? ''), now)

const monday = { weekday: '1', weekdays: ['1'] }

/**
 * Returns the timing that a cron expression describes. Only understands the expressions that the window creates. Most
 * others are treated as daily.
 */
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

/** How often an automation runs, like "Every 15 min". "Every hour" if the interval is missing or invalid. */
export function intervalLabel(minutes: string | undefined): string {
  const count = parseInt(minutes || '60', 10)
  return count > 0 && count !== 60 ? `Every ${count} min` : 'Every hour'
}

/**
 * The short names of weekdays, like "Mon, Wed". `weekday` only counts if `weekdays` is missing or empty. If both are
 * missing, the day is Monday.
 */
export function weekdaysLabel({ weekday, weekdays }: { weekday?: string; weekdays?: string[] }): string {
  const days = weekdays?.length ? weekdays : [weekday || '1']
  const labels = days.flatMap(
    (day) => weekdayOptions.find(({ value }) => value === day)?.label.slice(0, 3) ?? [],
  )
  return labels.join(', ') || 'Selected days'
}

/** A time of day, like "9:00 AM". If `time` is missing, returns the label for nine o'clock in the morning. */
export function formatTimeLabel(time: string | undefined, locale?: string): string {
  const [hours = 0, minutes = 0] = (time || '09:00').split(':').map((part) => parseInt(part, 10) || 0)
  // Formats the time on a date without a change to summer time. On the day of the change, an hour is missing.
  const moment = new Date(2000, 0, 1, hours, minutes)
  return moment.toLocaleTimeString(locale, { hour: 'numeric', minute: '2-digit' })
}

/**
 * A time of day, like "9:00 AM". Names the time zone if its clocks differ from this computer's, because the user has
 * travelled or moved since the time was chosen: "9:00 AM (Eastern Time)".
 */
export function formatTimeWithForeignZone(
  time: string | undefined,
  timeZone?: string,
  locale?: string,
): string {
  const label = formatTimeLabel(time, locale)
  if (!timeZone || timeZone === new Intl.DateTimeFormat().resolvedOptions().timeZone) return label
  // Compares winter and summer, because zones can differ in only one of them.
  const clocksIn = (zone?: string) =>
    [0, 6].map((month) => new Date(2026, month).toLocaleString('en', { timeZone: zone })).join()
  if (clocksIn(timeZone) === clocksIn()) return label
  const parts = new Intl.DateTimeFormat('en', { timeZone, timeZoneName: 'longGeneric' }).formatToParts()
  return `${label} (${parts.find(({ type }) => type === 'timeZoneName')!.value})`
}

/** Returns an empty string if the date is missing or invalid. */
export function formatDateTimeLabel(moment: string | null | undefined, locale?: string): string {
  const date = new Date(moment ?? '')
  if (Number.isNaN(date.getTime())) return ''
  return date.toLocaleString(locale, { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })
}
