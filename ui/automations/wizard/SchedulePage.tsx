import { weekdayOptions } from '../../../shared/automations/automationTiming'
import { systemWords } from '../../../shared/systemWords'
import { TextField } from '../../parts/TextField'
import { currentTimeZone, type AutomationFormState } from '../form/formState'
import { Pills } from './Pills'
import styles from './AutomationWizard.module.css'

interface SchedulePageProps {
  form: AutomationFormState
  change(changes: Partial<AutomationFormState>): void
}

const runs = [
  { value: 'manual', label: 'When I Run It' },
  { value: 'recurring', label: 'Recurring' },
  { value: 'one-time', label: 'One Time' },
] as const

const intervalOption = (minutes: string, label: string) => ({
  value: minutes,
  label,
  scheduleKind: 'interval' as const,
})
const repeatOptions = [
  intervalOption('2', '2 min'),
  intervalOption('5', '5 min'),
  intervalOption('15', '15 min'),
  intervalOption('30', '30 min'),
  intervalOption('60', 'Hourly'),
  { value: 'daily', label: 'Daily', scheduleKind: 'daily' as const },
  { value: 'weekly', label: 'Weekly', scheduleKind: 'weekly' as const },
]

const weekdayPresets = [
  { label: 'Weekdays', value: '1,2,3,4,5' },
  { label: 'Weekends', value: '0,6' },
]
const isPreset = (value: string) => value.includes(',')
const days = weekdayOptions.map(({ label, value }) => ({ label: label.slice(0, 3), value }))

export function SchedulePage({ form, change: changeForm }: SchedulePageProps) {
  // The user enters times in the computer's current time zone, so each change also stores this time zone.
  const change: SchedulePageProps['change'] = (changes) =>
    changeForm({ ...changes, timezone: currentTimeZone() })
  const chosenRun = form.scheduled ? form.runType : 'manual'
  return (
    <>
      <Pills
        label="Runs"
        options={runs}
        isChosen={(value) => value === chosenRun}
        onChoose={(value) =>
          change({ scheduled: value !== 'manual', runType: value as AutomationFormState['runType'] })
        }
      >
        <p className={styles.hint}>
          {form.scheduled
            ? 'Orvella has to be running, but its window can be closed. To start Orvella after each restart, turn on "Launch at Login" in Settings.'
            : "It runs when you click Run Now, or from Orvella's menu."}
        </p>
      </Pills>
      {form.scheduled && form.runType === 'recurring' && <RecurringTimes form={form} change={change} />}
      {form.scheduled && form.runType === 'one-time' && (
        <div className={styles.moment}>
          <TextField
            label="On"
            type="date"
            value={form.oneTimeDate}
            onChange={(oneTimeDate) => change({ oneTimeDate })}
          />
          <TextField
            label="At"
            type="time"
            value={form.oneTimeTime}
            onChange={(oneTimeTime) => change({ oneTimeTime })}
          />
        </div>
      )}
    </>
  )
}

function RecurringTimes({ form, change }: SchedulePageProps) {
  const { scheduleKind, intervalMinutes, weekdays, weekday } = form
  const shown = scheduleKind === 'interval' ? intervalMinutes || '60' : scheduleKind
  const chosenDays = weekdays.length > 0 ? weekdays : [weekday || '1']
  const changeDays = (next: string[]) => change({ weekdays: next, weekday: next[0] ?? weekday })
  const toggleDay = (day: string) =>
    changeDays(weekdays.includes(day) ? weekdays.filter((one) => one !== day) : [...weekdays, day].sort())
  return (
    <>
      <Pills
        label="Repeats"
        options={repeatOptions}
        isChosen={(value) => value === shown}
        onChoose={(value) => {
          const { scheduleKind } = repeatOptions.find((option) => option.value === value)!
          change({ scheduleKind, ...(scheduleKind === 'interval' && { intervalMinutes: value }) })
        }}
      />
      {scheduleKind === 'weekly' && (
        <Pills
          label="On"
          options={[...weekdayPresets, ...days]}
          isChosen={(value) => (isPreset(value) ? chosenDays.join() === value : chosenDays.includes(value))}
          onChoose={(value) => (isPreset(value) ? changeDays(value.split(',')) : toggleDay(value))}
        />
      )}
      {(scheduleKind === 'daily' || scheduleKind === 'weekly') && (
        <div>
          <div className={styles.moment}>
            <TextField label="At" type="time" value={form.time} onChange={(time) => change({ time })} />
          </div>
          <p className={styles.hint}>
            Your {systemWords.computer} has to be awake at that time. Otherwise, this run is skipped. TVs that
            are off are switched on to show pictures. Changes to their settings wait until they are on.
          </p>
        </div>
      )}
    </>
  )
}
