import { expect, test } from 'vitest'
import { edgeScroll } from './useDragSelection'

test.each([
  [500, 0],
  [125, -10],
  [60, -20],
  [890, 16],
])('a pointer at %s px scrolls by %s', (pointer, step) => {
  expect(edgeScroll(pointer, 100, 900)).toBe(step)
})
