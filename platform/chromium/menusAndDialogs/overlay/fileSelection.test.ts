/*
 * Checks which entries a FileSelection holds after a series of clicks, and which entry typing
 * finds. Each case builds a fresh selection over the same five entries, so no choice carries over.
 */
import { expect, test } from 'vitest'
import { FileSelection } from './fileSelection'

/**
 * The clicks refer to these indexes. The slash makes index 0 a folder, which ranges skip.
 */
const names = ['Holidays/', 'anna.jpg', 'beach.jpg', 'boat.jpg', 'cliff.jpg']
const keys = (pressed = '') => ({
  shiftKey: pressed === 'Shift',
  ctrlKey: pressed === 'Ctrl',
  metaKey: false,
})

function select(allowsSeveral: boolean) {
  const selection = new FileSelection(allowsSeveral)
  selection.showEntries(
    names.map((name) => ({
      name,
      path: `/${name}`,
      isFolder: name.endsWith('/'),
      size: 1,
      modifiedAt: 0,
    })),
  )
  return selection
}

// In the case of the second range, the click on 2 fixes the start. Shift on 4 chooses 2 to 4, then
// Shift on 1 replaces that by 1 to 2.
test.each([
  ['a click replaces the choice', true, [[1], [3]], ['boat.jpg']],
  ['Ctrl adds an entry', true, [[1], [3, 'Ctrl']], ['anna.jpg', 'boat.jpg']],
  ['Ctrl removes a chosen entry', true, [[1], [3, 'Ctrl'], [1, 'Ctrl']], ['boat.jpg']],
  ['Shift chooses a range without its folders', true, [[2], [0, 'Shift']], ['anna.jpg', 'beach.jpg']],
  [
    'a second range begins at the same entry',
    true,
    [[2], [4, 'Shift'], [1, 'Shift']],
    ['anna.jpg', 'beach.jpg'],
  ],
  [
    'if only one may be chosen, the keys change nothing',
    false,
    [[1], [3, 'Ctrl'], [4, 'Shift']],
    ['cliff.jpg'],
  ],
] as const)('%s', (_, allowsSeveral, clicks, chosen) => {
  const selection = select(allowsSeveral)
  for (const [index, pressed] of clicks) selection.choose(index, keys(pressed))
  expect(selection.chosen.map(({ name }) => name)).toEqual(chosen)
})

test('a range in a newly opened folder begins at its first entry', () => {
  const selection = select(true)
  selection.choose(3)
  // This also resets the start of the range from 3 to 0, so the next range covers 0 and 1, without
  // the folder at 0.
  selection.clear()
  selection.choose(1, keys('Shift'))
  expect(selection.chosen.map(({ name }) => name)).toEqual(['anna.jpg'])
})

test('letters that are typed quickly find a name together', () => {
  const selection = select(true)
  expect([...'bo'].map((letter) => selection.findByTyping(letter))).toEqual([2, 3])
})
