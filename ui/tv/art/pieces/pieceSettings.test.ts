/*
 * Checks that a new matte reaches known and unknown pieces alike.
 */
import { expect, test } from 'vitest'
import { withMatteForIds } from './pieceSettings'

test('a changed matte is stored, also for a piece whose settings were unknown', () => {
  const before = new Map([['a', { contentId: 'a', filterId: 'Ink' }]])
  expect([...withMatteForIds(before, ['a', 'b'], 'modern').values()]).toEqual([
    { contentId: 'a', filterId: 'Ink', matteId: 'modern' },
    { contentId: 'b', matteId: 'modern' },
  ])
  // The map passed in stays as it was, because changed entries are new objects.
  expect(before.get('a')).not.toHaveProperty('matteId')
})
