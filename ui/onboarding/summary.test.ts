/*
 * Checks the TV summary for zero, one and two TVs.
 */
import { expect, test } from 'vitest'
import { tvCountAndNames } from './summary'

test('the summary tells the number of TVs and their names, preferably those that the user has chosen', () => {
  // Has both names, so expecting "Bedroom" proves that the custom name wins.
  const bedroom = { ip: '1', customName: 'Bedroom', name: 'Samsung' }
  expect(tvCountAndNames([])).toBe('None added')
  expect(tvCountAndNames([bedroom])).toBe('1 TV — Bedroom')
  expect(tvCountAndNames([{ ip: '2', name: 'Living Room' }, bedroom])).toBe('2 TVs — Living Room, Bedroom')
})
