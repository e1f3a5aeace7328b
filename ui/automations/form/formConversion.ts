import { SEQUENCE_ACTION, stepsOf } from '../../../shared/automations/automationActions'
import { multiTvTargetOf } from '../../../shared/automations/automationTarget'
import { parseCronExpression } from '../../../shared/automations/automationTiming'
import { showsFilesOfThisComputer } from '../../../shared/automations/automationPictures'
import type { Automation, AutomationAction, ScheduleConfig } from '../../../shared/bridge/automations'
import { automationRunType } from '../automationRunType'
import type { StepContext } from '../stepTypes'
import {
  createAutomationFormState,
  dateInputValue,
  timeInputValue,
  oneTimeIsoFromForm,
  type AutomationFormState,
} from './formState'
import { stepFromForm, stepFormFromAction, availableSpreads, type StepFormState } from './stepFormState'

/** Returns the automation to store. The host adds the id, the owner and the results of runs. */
export function automationFromForm(form: AutomationFormState, context: StepContext): Partial<Automation> {
  const { scheduled, runType, multiTarget: target, targetDeviceKey, targetTvName } = form
  const steps = form.steps.map((step) => stepFromForm(step, context))
  const action: AutomationAction =
    steps.length === 1 ? steps[0]! : { type: SEQUENCE_ACTION, params: { steps } }
  const isOneTv = !target && form.targetType === 'specific-tv'
  return {
    name: form.name.trim(),
    enabled: form.enabled,
    scheduled: Boolean(scheduled),
    runType: scheduled ? runType : 'manual',
    cronExpression: scheduled && runType === 'recurring' ? buildCronExpression(form) : '',
    oneTimeAt: scheduled && runType === 'one-time' ? oneTimeIsoFromForm(form) : null,
    timezone: form.timezone,
    targetType: isOneTv ? 'specific-tv' : 'primary-tv',
    targetDeviceKey: (isOneTv && targetDeviceKey) || null,
    targetTvName: (isOneTv && targetTvName) || null,
    action: (target ? { ...action, params: { ...action.params, target } } : action) as AutomationAction,
    storageScope: steps.some(showsFilesOfThisComputer) ? 'local' : 'account',
    scheduleConfig: scheduleConfigOf(form),
  }
}

const chosenWeekdays = ({
  weekdays,
  weekday,
}: Pick<AutomationFormState, 'weekday' | 'weekdays'>): string[] =>
  weekdays.length > 0 ? weekdays : [weekday || '1']

function scheduleConfigOf(form: AutomationFormState): ScheduleConfig | null {
  const { scheduled, runType, scheduleKind, time, weekday, oneTimeDate, oneTimeTime } = form
  if (!scheduled || runType === 'manual') return null
  if (runType === 'one-time') return { scheduleKind: 'one-time', date: oneTimeDate, time: oneTimeTime }
  const interval = scheduleKind === 'interval' && { intervalMinutes: form.intervalMinutes || '60' }
  return { scheduleKind, ...interval, time, weekday, weekdays: chosenWeekdays(form) }
}

export function buildCronExpression(
  form: Pick<AutomationFormState, 'scheduleKind' | 'intervalMinutes' | 'time' | 'weekday' | 'weekdays'>,
): string {
  const [hour = 0, minute = 0] = (form.time || '09:00').split(':').map((part) => parseInt(part, 10) || 0)
  const interval = form.intervalMinutes || '60'
  if (form.scheduleKind === 'hourly') return '0 * * * *'
  if (form.scheduleKind === 'interval') return interval === '60' ? '0 * * * *' : `*/${interval} * * * *`
  const days = form.scheduleKind === 'weekly' ? chosenWeekdays(form).join(',') : '*'
  return `${minute} ${hour} * * ${days}`
}

/**
 * The fields of the automation's record that the user has changed. `before` is the form as it was when the wizard
 * opened.
 */
export function automationChangesFromForm(
  form: AutomationFormState,
  before: AutomationFormState,
  context: StepContext,
): Partial<Automation> {
  const old = automationFromForm(before, context)
  const { action, ...record } = automationFromForm(form, context)
  const isChanged = ([field, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(old[field as keyof Automation])
  const changes: Partial<Automation> = Object.fromEntries(Object.entries(record).filter(isChanged))
  return isChanged(['action', action])
    ? { ...changes, action: withNullForMissingTargetAndSpread(action!) }
    : changes
}

/**
 * Adds `target: null` to an action without a target, and `spread: null` to one without a spread. The host keeps the old
 * value of each parameter that is missing in a change, so these parameters must be null to be removed.
 */
export const withNullForMissingTargetAndSpread = (action: AutomationAction): AutomationAction =>
  ({ ...action, params: { target: null, spread: null, ...action.params } }) as AutomationAction

/** Converts a stored automation into the state of the wizard's form. */
export function formFromAutomation(record: Partial<Automation>): AutomationFormState {
  const defaults = createAutomationFormState()
  const timing = record.scheduleConfig ?? parseCronExpression(record.cronExpression)
  const steps: (AutomationAction | undefined)[] = stepsOf(record.action)
  const runType = automationRunType(record)
  const isHourly = timing.scheduleKind === 'hourly'
  const recurring = timing.scheduleKind === 'one-time' ? null : timing
  const weekday = String(recurring?.weekday || defaults.weekday)
  const moment = new Date(record.oneTimeAt ?? '')
  const isMoment = !Number.isNaN(moment.getTime())
  return {
    ...defaults,
    name: record.name || '',
    enabled: record.enabled !== false,
    scheduled: typeof record.scheduled === 'boolean' ? record.scheduled : runType !== 'manual',
    runType,
    scheduleKind: isHourly ? 'interval' : recurring?.scheduleKind || defaults.scheduleKind,
    intervalMinutes: isHourly ? '60' : String(recurring?.intervalMinutes || defaults.intervalMinutes),
    time: timing.time || defaults.time,
    weekday,
    weekdays: recurring?.weekdays?.length ? recurring.weekdays.map(String) : [weekday],
    oneTimeDate: isMoment ? dateInputValue(moment) : defaults.oneTimeDate,
    oneTimeTime: isMoment ? timeInputValue(moment) : defaults.oneTimeTime,
    timezone: record.timezone || defaults.timezone,
    targetType: record.targetType === 'specific-tv' ? 'specific-tv' : 'primary-tv',
    targetDeviceKey: record.targetDeviceKey || '',
    targetTvName: record.targetTvName || null,
    multiTarget: multiTvTargetOf(record.action),
    steps: (steps.length > 0 ? steps : [record.action]).map(stepFormFromAction),
  }
}

/**
 * If the chosen target doesn't offer the stored `spread` of a step, replaces it with the default, which the wizard
 * already shows as chosen. `spread` says how the step's pictures are distributed over several TVs.
 */
export function replaceUnavailableSpreads(form: AutomationFormState): AutomationFormState {
  const corrected = (step: StepFormState): StepFormState => {
    const offered = availableSpreads(step, form.multiTarget)
    return step.spread && offered[0] && !offered.includes(step.spread)
      ? { ...step, spread: offered[0] }
      : step
  }
  return { ...form, steps: form.steps.map(corrected) }
}
