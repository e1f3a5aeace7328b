import { expect, test } from 'vitest'
import { formatCompactCount, toCount } from './counts'

test.each([
  [-5, 0, '0'],
  ['abc', 0, '0'],
  [3.7, 3, '3'],
  [999, 999, '999'],
  ['1250', 1250, '1.2k'],
  [1000, 1000, '1k'],
  [2300, 2300, '2.3k'],
  [9999, 9999, '9.9k'],
  [999_999, 999_999, '999k'],
  [1_500_000, 1_500_000, '1.5m'],
  [25_000_000, 25_000_000, '25m'],
])('reads %j as a count and shortens it', (value, count, text) => {
  expect(toCount(value)).toBe(count)
  expect(formatCompactCount(value)).toBe(text)
})
