/*
 * Checks the direction and speed of edge scrolling by pointer position.
 */
import { expect, test } from 'vitest'
import { edgeScrollStep } from './useSelectByDragging'

// At 60, the depth is 90 of 50, so the step is capped at 20.
test.each([
  [500, 0],
  [125, -10],
  [60, -20],
  [890, 16],
])('a drag with the pointer at %s px scrolls a list between 100 and 900 px by %s px', (pointer, step) => {
  expect(edgeScrollStep(pointer, 100, 900)).toBe(step)
})
