import type { Schedule } from '../../shared/bridge/automations'
import {
  formatDateTimeLabel,
  formatTimeLabel,
  intervalLabel,
  parseCronExpression,
  weekdaysLabel,
} from '../../shared/automationTiming'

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
      return `${weekdaysLabel(timing)} at ${formatTimeLabel(timing.time)}`
    case 'daily':
      return `Every day at ${formatTimeLabel(timing.time)}`
    default:
      return record.cronExpression
  }
}
