/*
 * Checks that storing a mat leaves the given map untouched, and that reordering moves a single
 * piece.
 */
import { expect, test } from 'vitest'
import { moveCurrentArtFirst, withMatteForIds } from './tvPieces'

test('a changed matte is stored, also for a piece whose settings were unknown', () => {
  const before = new Map([['a', { contentId: 'a', filterId: 'Ink' }]])
  expect([...withMatteForIds(before, ['a', 'b'], 'modern').values()]).toEqual([
    { contentId: 'a', filterId: 'Ink', matteId: 'modern' },
    { contentId: 'b', matteId: 'modern' },
  ])
  // The old entry must stay as it was, because the change goes into a copy.
  expect(before.get('a')).not.toHaveProperty('matteId')
})

test('the piece on screen comes first, the others keep their order', () => {
  const items = [...'abcde'].map((content_id) => ({ content_id }))
  expect(
    moveCurrentArtFirst(items, 'c')
      .map(({ content_id }) => content_id)
      .join(''),
  ).toBe('cabde')
  // An id that isn't in the list returns the very same array.
  expect(moveCurrentArtFirst(items, 'x')).toBe(items)
})
