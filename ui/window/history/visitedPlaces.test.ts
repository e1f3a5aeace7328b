import { expect, test } from 'vitest'
import { historyAfterNavigation, type Move, type VisitedPlaces } from './visitedPlaces'

const after = (...moves: [Move, string][]): VisitedPlaces =>
  moves.reduce((places, [move, place]) => historyAfterNavigation(places, place, move), {
    entries: ['A'],
    cursor: 0,
  } as VisitedPlaces)

test.each<[string, [Move, string][], string, number]>([
  [
    'a new place replaces all places after the current one',
    [
      ['PUSH', 'B'],
      ['PUSH', 'C'],
      ['POP', 'B'],
      ['POP', 'A'],
      ['PUSH', 'D'],
    ],
    'AD',
    1,
  ],
  [
    'replacing changes only the current entry',
    [
      ['PUSH', 'B'],
      ['REPLACE', 'C'],
    ],
    'AC',
    1,
  ],
  [
    'going back to an unknown place changes nothing',
    [
      ['PUSH', 'B'],
      ['POP', 'X'],
    ],
    'AB',
    1,
  ],
])('%s', (_, moves, entries, cursor) => {
  expect(after(...moves)).toEqual({ entries: [...entries], cursor })
})
