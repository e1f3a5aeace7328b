import { expect, test } from 'vitest'
import { moveCurrentArtFirst } from './tvPieces'

test('the piece on screen comes first, the others keep their order', () => {
  const items = [...'abcde'].map((content_id) => ({ content_id }))
  expect(
    moveCurrentArtFirst(items, 'c')
      .map(({ content_id }) => content_id)
      .join(''),
  ).toBe('cabde')
  expect(moveCurrentArtFirst(items, 'x')).toBe(items)
})
