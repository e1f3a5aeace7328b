import { expect, test } from 'vitest'
import { moveCurrentArtFirst, isFullFrameArtItem, withMatteForIds } from './tvPieces'

test('only pieces as large as the TV panel support mattes', () => {
  expect(isFullFrameArtItem({ width: '3840', height: 2160 })).toBe(true)
  expect(isFullFrameArtItem({ width: 2160, height: 3840 })).toBe(true)
  expect(isFullFrameArtItem({ width: 3840, height: 3840 })).toBe(false)
  expect(isFullFrameArtItem({})).toBe(false)
})

test('a changed matte is stored, also for a piece whose settings were unknown', () => {
  const before = new Map([['a', { contentId: 'a', filterId: 'Ink' }]])
  expect([...withMatteForIds(before, ['a', 'b'], 'modern').values()]).toEqual([
    { contentId: 'a', filterId: 'Ink', matteId: 'modern' },
    { contentId: 'b', matteId: 'modern' },
  ])
  expect(before.get('a')).not.toHaveProperty('matteId')
})

test('the piece on screen comes first, the others keep their order', () => {
  const items = [...'abcde'].map((content_id) => ({ content_id }))
  expect(
    moveCurrentArtFirst(items, 'c')
      .map(({ content_id }) => content_id)
      .join(''),
  ).toBe('cabde')
  expect(moveCurrentArtFirst(items, 'x')).toBe(items)
})
