/*
 * Checks which word is shown for answers of different shapes.
 */
import { expect, test } from 'vitest'
import { getArtModeStatusLabel } from './artModeStatusLabel'

// A number in `value` doesn't count, so the search goes on to `status`.
test.each([
  [null, 'Unknown'],
  [{ value: ' ON ' }, 'On'],
  [{ value: 1, status: 'off' }, 'Off'],
  [{ data: { status: 'on' } }, 'On'],
  [{ data: '{"value":"on"}' }, 'On'],
  [{ data: 'standby' }, 'Standby'],
  [{ value: 3 }, 'Unknown'],
])('the TV answers %j: Art Mode is %s', (answer, word) => {
  expect(getArtModeStatusLabel(answer)).toBe(word)
})
