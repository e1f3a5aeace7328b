import { expect, test } from 'vitest'
import { findMatteColor, parseMatteId, matteColorToHex, formatMatteLabel } from './mattes'

test.each([
  [{ R: 300, G: '12', B: 'x' }, '#ff0c80'],
  [{ R: 39, G: 53, B: 74 }, '#27354a'],
])('the colour %j is converted to %s', (color, hex) => {
  expect(matteColorToHex(color)).toBe(hex)
})

test("a colour from the TV's own list takes precedence over the built-in one", () => {
  expect(findMatteColor('polar')).toMatchObject({ R: 232 })
  expect(findMatteColor('polar', [{ color: 'polar', R: 1, G: 1, B: 1 }])).toMatchObject({ R: 1 })
  expect(findMatteColor('')).toBeNull()
})

test.each([
  ['modernthin', 'Modern Thin'],
  ['modernwide', 'Modern Wide'],
  ['shadowbox', 'Shadow Box'],
  ['redorange', 'Redorange'],
  ['skyBlue', 'Sky Blue'],
  ['', ''],
])('the matte id %s reads %s', (id, text) => {
  expect(formatMatteLabel(id)).toBe(text)
})

test.each([
  [undefined, 'none', null, 'None', 'None'],
  ['  ', 'none', null, 'None', 'None'],
  ['modern_navy', 'modern', 'navy', 'Modern', 'Navy'],
  ['shadowbox', 'shadowbox', null, 'Shadow Box', 'None'],
  ['a_b_navy', 'ab', 'navy', 'Ab', 'Navy'],
  ['_navy', '_navy', null, '_navy', 'None'],
  ['None', 'None', null, 'None', 'None'],
])('the matte id %s is split into type and colour', (id, typeId, colorId, typeLabel, colorLabel) => {
  expect(parseMatteId(id)).toMatchObject({ typeId, colorId, typeLabel, colorLabel })
})
