/*
 * Checks the list and cursor that `visit` returns after a series of moves, with single letters as
 * places.
 */
import { expect, test } from 'vitest'
import { visit, type Move, type VisitedPlaces } from './visitedPlaces'

/**
 * Starts at A with cursor 0 and feeds each result into the next move.
 */
const after = (...moves: [Move, string][]): VisitedPlaces =>
  moves.reduce((places, [move, place]) => visit(places, place, move), {
    entries: ['A'],
    cursor: 0,
  } as VisitedPlaces)

test.each<[string, [Move, string][], string, number]>([
  [
    'a new road drops the old one',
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
    'a replaced place takes the place of the other',
    [
      ['PUSH', 'B'],
      ['REPLACE', 'C'],
    ],
    'AC',
    1,
  ],
  [
    'an unknown place leaves everything as it is',
    [
      ['PUSH', 'B'],
      ['POP', 'X'],
    ],
    'AB',
    1,
  ],
])('%s', (_, moves, entries, cursor) => {
  // Spreading the string gives one entry per letter, so "AD" means ['A', 'D'].
  expect(after(...moves)).toEqual({ entries: [...entries], cursor })
})
