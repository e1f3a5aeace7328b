import { expect, test } from 'vitest'
import { columnsAfterPinch, pinchAfterWheelEvent } from './pinch'

const limits = { startColumns: 4, minColumns: 1, maxColumns: 8 }
const drawnAt = (scale: number) => pinchAfterWheelEvent(0, -100 * Math.log(scale), limits).scale

test.each([
  [1.1, 3],
  [1.05, 4],
  [1, 4],
  [0.93, 5],
  [4, 1],
  [0.5, 8],
])('a pinch that scales a grid of 4 columns by %d leaves %i columns', (scale, columns) => {
  expect(drawnAt(scale)).toBeCloseTo(scale, 10)
  expect(columnsAfterPinch(scale, limits)).toBe(columns)
})

test('a pinch beyond the limit scales the grid less and less, and reacts at once when the fingers turn back', () => {
  let wheelSum = 0
  let scale = 1
  for (let event = 0; event < 50; event++) ({ wheelSum, scale } = pinchAfterWheelEvent(wheelSum, -30, limits))
  expect(scale).toBeGreaterThan(4.4)
  expect(scale).toBeLessThan(4.48)
  expect(columnsAfterPinch(scale, limits)).toBe(1)
  expect(pinchAfterWheelEvent(wheelSum, 40, limits).scale).toBeLessThan(4)
})
