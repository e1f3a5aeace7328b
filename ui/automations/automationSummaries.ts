import type { Schedule } from '../../shared/bridge/automations'
import { parseCronExpression } from './cronExpression'

/** In the order of their numbers in a cron text. */
export const weekdayOptions = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
].map((label, number) => ({ label, value: String(number) }))

const pills: Record<string, { color: string; label: string }> = {
  'show-scene': { color: '#c4b5fd', label: 'Scene' },
  sequence: { color: '#f0abfc', label: 'Steps' },
  'set-slideshow-status': { color: '#5e9fff', label: 'Slideshow' },
  'set-brightness': { color: '#ffb020', label: 'Brightness' },
  'set-color-temperature': { color: '#ff7a59', label: 'Color Tone' },
  'display-specific-artwork': { color: '#7dd3fc', label: 'Specific Artwork' },
  'display-random-artwork': { color: '#6ee7b7', label: 'Random Artwork' },
  'sync-collection': { color: '#4ecdc4', label: 'Collection Sync' },
}

/** The colour that marks a kind of action wherever an automation is listed, and its name. */
export const automationActionPill = ({ action }: Pick<Schedule, 'action'>) =>
  pills[action?.type] ?? { color: '#7b8ba3', label: 'Automation' }

/** When an automation runs, in a few words. */
export function describeAutomationSchedule(
  record: Pick<
    Schedule,
    'runType' | 'scheduled' | 'oneTimeAt' | 'completedAt' | 'scheduleConfig' | 'cronExpression'
  >,
): string {
  const runType = record.runType || (record.oneTimeAt ? 'one-time' : 'recurring')
  if (runType === 'manual' || record.scheduled === false) return 'Manual'
  if (runType === 'one-time') {
    return record.completedAt ? 'Completed' : formatDateTimeLabel(record.oneTimeAt) || 'One time'
  }
  const timing = record.scheduleConfig ?? parseCronExpression(record.cronExpression)
  switch (timing.scheduleKind) {
    case 'interval':
      return intervalLabel(timing.intervalMinutes)
    case 'hourly':
      return 'Every hour'
    case 'weekly':
      return `${dayLabels(timing)} at ${formatTimeLabel(timing.time)}`
    case 'daily':
      return `Every day at ${formatTimeLabel(timing.time)}`
    default:
      return record.cronExpression
  }
}

export function intervalLabel(minutes: string | undefined): string {
  const count = parseInt(minutes || '60', 10)
  return count > 0 && count !== 60 ? `Every ${count} min` : 'Every hour'
}

export function formatTimeLabel(time: string | undefined): string {
  const [hours = 0, minutes = 0] = (time || '09:00').split(':').map((part) => parseInt(part, 10) || 0)
  const moment = new Date()
  moment.setHours(hours, minutes, 0, 0)
  return moment.toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' })
}

export function formatDateTimeLabel(moment: string | null | undefined): string {
  const date = new Date(moment ?? '')
  if (Number.isNaN(date.getTime())) return ''
  return date.toLocaleString([], { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })
}

function dayLabels({ weekday, weekdays }: { weekday?: string; weekdays?: string[] }): string {
  const days = weekdays?.length ? weekdays : [weekday || '1']
  const labels = days.flatMap(
    (day) => weekdayOptions.find(({ value }) => value === day)?.label.slice(0, 3) ?? [],
  )
  return labels.join(', ') || 'Selected days'
}
