import { expect, test } from 'vitest'
import { formatRelativeTime } from './formatRelativeTime'

const minute = 60_000
test.each([
  [-5, 'Just now'],
  [0.6, '1 min ago'],
  [59.6, '1 hr ago'],
  [23.5 * 60, 'Yesterday'],
  [6 * 24 * 60, '6 days ago'],
  [6.5 * 24 * 60, 'Jan 25'],
])('%s minutes ago reads "%s"', (minutes, text) => {
  const now = Date.parse('2030-01-31T20:00:00')
  expect(formatRelativeTime(new Date(now - minutes * minute).toISOString(), now)).toBe(text)
  expect(formatRelativeTime(undefined)).toBe('')
})
