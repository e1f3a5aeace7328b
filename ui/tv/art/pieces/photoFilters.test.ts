/*
 * Checks the three outcomes: a plain string, an object with an id, and nothing usable.
 */
import { expect, test } from 'vitest'
import { toPhotoFilterOption } from './photoFilters'

test.each([
  ['None', { value: 'None', label: 'None (Original)' }],
  [{ id: 'Ink' }, { value: 'Ink', label: 'Ink' }],
  [{}, null],
])('the filter %j is offered as %j', (filter, option) => {
  expect(toPhotoFilterOption(filter)).toEqual(option)
})
