import type { AutomationTarget, RunType, ScheduleConfig } from '../../../shared/bridge/automations'
import { createDefaultStep, type StepFormState } from './stepFormState'

/** The state of the wizard's form, in which an automation is edited. */
export interface AutomationFormState {
  name: string
  enabled: boolean
  scheduled: boolean
  runType: RunType
  /** How often a recurring automation runs. Also set for a one-time automation, in case the user makes it recurring. */
  scheduleKind: Exclude<ScheduleConfig['scheduleKind'], 'one-time'>
  intervalMinutes: string
  time: string
  oneTimeDate: string
  oneTimeTime: string
  /** The time zone of `time`, for a recurring automation. */
  timezone: string
  weekday: string
  weekdays: string[]
  targetType: 'primary-tv' | 'specific-tv'
  targetDeviceKey: string
  targetTvName: string | null
  multiTarget: AutomationTarget | null
  steps: StepFormState[]
}

export const maxAutomationSteps = 5

/**
 * The computer's time zone at the moment. It can change while the window is open, because users travel with laptops.
 */
export const currentTimeZone = (): string =>
  new Intl.DateTimeFormat().resolvedOptions().timeZone || 'America/New_York'

export const createAutomationFormState = (): AutomationFormState => ({
  name: '',
  enabled: true,
  scheduled: false,
  runType: 'manual',
  scheduleKind: 'daily',
  intervalMinutes: '60',
  time: '09:00',
  oneTimeDate: dateInputValue(nextNineOClock()),
  oneTimeTime: '09:00',
  timezone: currentTimeZone(),
  weekday: '1',
  weekdays: ['1'],
  targetType: 'primary-tv',
  targetDeviceKey: '',
  targetTvName: null,
  multiTarget: null,
  steps: [createDefaultStep()],
})

/** Today at 9:00 or, if that has passed, tomorrow at 9:00. */
function nextNineOClock(): Date {
  const now = new Date()
  const nine = new Date(now)
  nine.setHours(9, 0, 0, 0)
  if (nine <= now) nine.setDate(nine.getDate() + 1)
  return nine
}

const twoDigits = (value: number) => String(value).padStart(2, '0')

export const dateInputValue = (date: Date): string =>
  [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-')

export const timeInputValue = (date: Date): string =>
  `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`

/** The chosen date and time as ISO 8601 text in UTC. Null if the date or the time is missing or invalid. */
export function oneTimeIsoFromForm({
  oneTimeDate,
  oneTimeTime,
}: Pick<AutomationFormState, 'oneTimeDate' | 'oneTimeTime'>): string | null {
  if (!oneTimeDate || !oneTimeTime) return null
  const moment = new Date(`${oneTimeDate}T${oneTimeTime}:00`)
  return Number.isNaN(moment.getTime()) ? null : moment.toISOString()
}
