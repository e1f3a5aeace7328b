import { expect, test } from 'vitest'
import { findTvMatteColor, tvMatteColorToHex } from './tvMattes'

test.each([
  [{ R: 300, G: '12', B: 'x' }, '#ff0c80'],
  [{ R: 39, G: 53, B: 74 }, '#27354a'],
])('the colour %j is converted to %s', (color, hex) => {
  expect(tvMatteColorToHex(color)).toBe(hex)
})

test("a colour from the TV's own list takes precedence over the built-in one", () => {
  expect(findTvMatteColor('polar')).toMatchObject({ R: 232 })
  expect(findTvMatteColor('polar', [{ color: 'polar', R: 1, G: 1, B: 1 }])).toMatchObject({ R: 1 })
  expect(findTvMatteColor('')).toBeNull()
})
