import { SEQUENCE_ACTION, showsOnlyScenes, stepsOf } from '../../shared/automations/automationActions'
import { multiTvTargetOf, readTarget } from '../../shared/automations/automationTarget'
import type { AutomationStep, Automation } from '../../shared/bridge/automations'
import {
  formatDateTimeLabel,
  formatTimeWithForeignZone,
  intervalLabel,
  parseCronExpression,
  weekdaysLabel,
} from '../../shared/automations/automationTiming'
import type { WindowTv } from '../window/savedTvs'
import { formFromAutomation } from './form/formConversion'
import { oneTimeIsoFromForm, type AutomationFormState } from './form/formState'
import { settingsOf, type StepFormState } from './form/stepFormState'
import { findStepTypeEntry, type CollectionNames, type StepContext } from './stepTypes'
import { tvKeyOf } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'

/**
 * When a stored automation runs, like "Every day at 9:00 AM". Returns "Completed" if the automation was planned to run
 * only once, and has run.
 */
export function describeTiming(
  record: Pick<
    Automation,
    'runType' | 'scheduled' | 'oneTimeAt' | 'completedAt' | 'scheduleConfig' | 'cronExpression' | 'timezone'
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
      return `${weekdaysLabel(timing)} at ${formatTimeWithForeignZone(timing.time, record.timezone)}`
    case 'daily':
      return `Every day at ${formatTimeWithForeignZone(timing.time, record.timezone)}`
    default:
      return record.cronExpression
  }
}

/** When a stored automation ran last, and whether that failed. Null if it has never run. */
export function describeLastRun({
  lastRunAt,
  lastRunStatus,
}: Pick<Automation, 'lastRunAt' | 'lastRunStatus'>): string | null {
  const moment = formatDateTimeLabel(lastRunAt)
  return moment ? `${lastRunStatus === 'failed' ? 'Failed' : 'Last run'} ${moment}` : null
}

/**
 * Says where a stored automation runs: the name of a TV or wall, or a text like "All TVs". `savedTvs` and `walls` give
 * their current names; without them, the stored names are used.
 */
export function describeAutomationTarget(
  record: Pick<Automation, 'action' | 'targetType' | 'targetDeviceKey' | 'targetTvName'>,
  savedTvs: readonly WindowTv[] = [],
  walls: readonly { id: string; name: string }[] = [],
): string {
  if (showsOnlyScenes(stepsOf(record.action))) return "The scene's TVs"
  const target = readTarget(record)
  if (target.kind === 'wall') {
    return walls.find(({ id }) => id === target.wallId)?.name || target.wallName || 'Unavailable wall'
  }
  if (target.kind === 'all') return 'All TVs'
  if (record.targetType !== 'specific-tv') return 'Primary TV'
  const tv = savedTvs.find((saved) => tvKeyOf(saved) === record.targetDeviceKey)
  return tv ? tvNameOf(tv) : record.targetTvName || 'Unavailable TV'
}

/**
 * What a stored automation does, like "Brightness 7 + 2 more". `savedTvs` give the current names of TVs; without them,
 * the stored names are used.
 */
export function describeAutomationAction(
  automation: Pick<Automation, 'action' | 'targetType' | 'targetDeviceKey' | 'targetTvName'>,
  collections: CollectionNames,
  savedTvs: readonly WindowTv[] = [],
): string {
  const { action } = automation
  const target = readTarget(automation)
  const tv = target.kind === 'tv' && savedTvs.find((saved) => tvKeyOf(saved) === target.tvKey)
  const tvName = multiTvTargetOf(action) ? 'each TV' : tv ? tvNameOf(tv) : target.kind === 'tv' && target.name
  const describe = (step: AutomationStep): string =>
    findStepTypeEntry(step)?.describe({ ...step.params, ...(tvName && { tvName }) }, collections) ??
    'Automation action'
  const [first, ...more] = stepsOf(action)
  if (first && more.length > 0) return `${describe(first)} + ${more.length} more`
  return action?.type === SEQUENCE_ACTION || !first ? 'Automation action' : describe(first)
}

/** Says what the edited automation will do, such as "run 3 steps". The text is a part of the wizard's summary. */
export function describeStepsForReview(steps: readonly StepFormState[], context: StepContext): string {
  const [first, ...more] = steps
  if (!first || more.length > 0) return `run ${steps.length} steps`
  return findStepTypeEntry(first)?.review(settingsOf(first), context) ?? 'run an automation'
}

/**
 * Says when the edited automation will run, such as "every day at 9:00 AM". The text is a part of the wizard's summary.
 * `stored` is the automation as it was when the wizard opened, or null for a new one.
 */
export function describeFormTiming(form: AutomationFormState, stored: Automation | null = null): string {
  if (!form.scheduled || form.runType === 'manual') return 'when you run it,'
  if (form.runType === 'one-time') {
    const moment = oneTimeIsoFromForm(form)
    if (!moment) return 'once'
    // If the user chooses a time in the past, the automation runs as soon as it is saved. If the past time was already
    // stored, saving other changes starts no run.
    const isChosenNow =
      stored?.runType !== 'one-time' || moment !== oneTimeIsoFromForm(formFromAutomation(stored))
    return isChosenNow && Date.parse(moment) < Date.now()
      ? 'right away'
      : `once on ${formatDateTimeLabel(moment)}`
  }
  if (form.scheduleKind === 'interval') {
    const minutes = form.intervalMinutes || '60'
    return parseInt(minutes, 10) === 60 ? 'every hour' : `every ${minutes} minutes`
  }
  const at = `at ${formatTimeWithForeignZone(form.time, form.timezone)}`
  return form.scheduleKind === 'weekly' ? `on ${weekdaysLabel(form)} ${at}` : `every day ${at}`
}
