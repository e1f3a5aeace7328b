// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { formatTimeLabel, parseCronExpression } from '../../shared/automations/automationTiming'
import type { Automation } from '../../shared/bridge/automations'
import { describeTiming } from './automationSummaries'

const nine = formatTimeLabel('09:00')
const evening = formatTimeLabel('21:05')

test.each([
  [{ runType: 'manual' }, 'Manual'],
  [{ scheduled: false, cronExpression: '0 * * * *' }, 'Manual'],
  [{ oneTimeAt: 'soon' }, 'One time'],
  [{ oneTimeAt: '2025-03-07T09:00:00Z', completedAt: '2025-03-07T09:00:10Z' }, 'Completed'],
  [{ cronExpression: '0 * * * *' }, 'Every hour'],
  [{ cronExpression: '*/15 * * * *' }, 'Every 15 min'],
  [{ cronExpression: '*/0 * * * *' }, 'Every hour'],
  [{ cronExpression: '5 21 * * 1,3' }, `Mon, Wed at ${evening}`],
  [{ cronExpression: '5 21 * * 1-5' }, `Selected days at ${evening}`],
  [{ cronExpression: 'whenever' }, `Every day at ${nine}`],
  [{ scheduleConfig: { scheduleKind: 'hourly' } }, 'Every hour'],
  [{ scheduleConfig: { scheduleKind: 'weekly', weekday: '0', weekdays: [] } }, `Sun at ${nine}`],
  [
    { cronExpression: '0 9 * * *', timezone: 'Pacific/Kiritimati' },
    `Every day at ${nine} (Line Islands Time)`,
  ],
])('%j runs: %s', (record, text) => {
  expect(describeTiming(record as unknown as Automation)).toBe(text)
})

test('a cron expression with weekdays is read with its days and its time', () => {
  expect(parseCronExpression('5 9 * * 6,0')).toEqual({
    scheduleKind: 'weekly',
    time: '09:05',
    weekday: '6',
    weekdays: ['6', '0'],
  })
  expect(parseCronExpression('5 9 1 * *')).toMatchObject({ scheduleKind: 'daily', time: '09:05' })
})
