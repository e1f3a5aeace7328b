import { expect, test } from 'vitest'
import { formatActivityTime, toolActivityPhrase } from './activityTexts'

const now = Date.parse('2026-12-05T12:00:00Z')

test.each([
  [-5, 'just now'],
  [59, 'just now'],
  [60, '1 min ago'],
  [90, '2 min ago'],
  [3599, '60 min ago'],
  [3600, '1 hr ago'],
  [86_399, '24 hr ago'],
  [86_400, new Date(now - 86_400_000).toLocaleDateString()],
])('%i seconds ago is displayed as "%s"', (seconds, text) => {
  expect(formatActivityTime(new Date(now - seconds * 1000).toISOString(), now)).toBe(text)
})

test('a tool without a text of its own is described as "used Orvella"', () => {
  expect(toolActivityPhrase('send_art_to_tv')).toBe('sent art to your TV')
  expect([toolActivityPhrase('constructor'), toolActivityPhrase('constructor', false)]).toEqual([
    'used Orvella',
    'using Orvella',
  ])
})
