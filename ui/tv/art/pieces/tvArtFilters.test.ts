/*
 * Checks how the filters for the art on a TV depend on each other, which options they offer and
 * which pieces they let through. The last group runs both the counting and the filtering on the
 * same five pieces and settings, so a change to that data affects the expectations of both.
 */
import { describe, expect, test } from 'vitest'
import {
  buildTvArtFilterOptions,
  changeTvArtFilterAndDependents,
  DEFAULT_TV_ART_FILTERS,
  filterTvArt,
  withMissingFiltersReset,
  withSelectedPiecesAdded,
  type TvArtFilters,
} from './tvArtFilters'
import type { TvPiece } from './tvPieces'
import type { TvPieceSettings } from './pieceSettings'

const filters = (more: Partial<TvArtFilters> = {}) => ({ ...DEFAULT_TV_ART_FILTERS, ...more })

// In the second case, neither a type nor a colour is left, so `matteState` goes back to "all". In
// the third, the colour navy is still chosen, so it stays "with_mat".
test.each([
  [{}, 'matteType', 'modern', { matteState: 'with_mat', matteType: 'modern' }],
  [{ matteState: 'with_mat', matteType: 'modern' }, 'matteType', 'all', {}],
  [
    { matteState: 'with_mat', matteType: 'modern', matteColor: 'navy' },
    'matteType',
    'all',
    { matteState: 'with_mat', matteColor: 'navy' },
  ],
  [
    { matteState: 'with_mat', matteType: 'modern', matteColor: 'navy' },
    'matteState',
    'no_mat',
    { matteState: 'no_mat' },
  ],
  [{ matteState: 'no_mat' }, 'filterId', 'Ink', { matteState: 'no_mat', filterId: 'Ink' }],
] as const)('changes the filters %j by setting %s to %s', (before, field, value, after) => {
  expect(changeTvArtFilterAndDependents(filters(before), field, value)).toEqual(filters(after))
})

test('selected pieces that no longer match the filters keep their places in the grid', () => {
  const [a, b, c] = ['a', 'b', 'c'].map((id) => ({ id })) as [{ id: string }, { id: string }, { id: string }]
  // Only the key `b` counts, not its value. The order comes from the third argument.
  expect(withSelectedPiecesAdded([a, c], { b: {} }, [a, b, c])).toEqual([a, b, c])
})

test('filters are reset when their options are no longer offered', () => {
  // The only piece offers modern and navy. So sage is reset, and Ink too, because the TV lists
  // only Mono.
  const options = buildTvArtFilterOptions([{ content_id: 'a', matte_id: 'modern_navy' }])
  const chosen = filters({ matteState: 'with_mat', matteType: 'modern', matteColor: 'sage', filterId: 'Ink' })
  expect(withMissingFiltersReset(chosen, options, ['Mono'])).toEqual(
    filters({ matteState: 'with_mat', matteType: 'modern' }),
  )
  const offered = filters({ matteColor: 'navy', filterId: 'Mono' })
  // `toBe` demands the same object: if no option is missing, nothing is copied.
  expect(withMissingFiltersReset(offered, options, ['Mono'])).toBe(offered)
})

const piece = (id: string, matte_id = 'none') => ({ id, content_id: id, matte_id }) as unknown as TvPiece
const settings = (...entries: TvPieceSettings[]) => new Map(entries.map((entry) => [entry.contentId, entry]))

describe('the art on a TV', () => {
  // Piece c has an empty `matte_id`, so its portrait matte counts.
  const items = [
    piece('a', 'modern_navy'),
    piece('b'),
    { ...piece('c', ''), portrait_matte_id: 'squares_navy' },
    piece('d', 'modern_polar'),
    piece('e'),
  ]
  // The error of d outweighs its filter Ink. Piece e has no entry, so it counts for no photo
  // filter, not even as unavailable.
  const known = settings(
    { contentId: 'a', filterId: 'Mono' },
    { contentId: 'b', filterId: 'None' },
    { contentId: 'c', filterId: 'Ink' },
    { contentId: 'd', filterId: 'Ink', filterError: 'Busy' },
  )

  test('counts the pieces for each filter option', () => {
    expect(buildTvArtFilterOptions(items, known)).toEqual({
      withMatCount: 3,
      noMatCount: 2,
      matteTypes: [
        { id: 'modern', label: 'Modern', count: 2 },
        { id: 'squares', label: 'Squares', count: 1 },
      ],
      matteColors: [
        { id: 'navy', label: 'Navy', count: 2 },
        { id: 'polar', label: 'Polar', count: 1 },
      ],
      filterTypes: [
        { id: 'None', label: 'None (Original)', count: 1 },
        { id: 'Ink', label: 'Ink', count: 1 },
        { id: 'Mono', label: 'Mono', count: 1 },
      ],
      unavailableFilterCount: 1,
    })
  })

  // The conditions add up: c is navy but squares, and d is modern but polar, so only a is both.
  test.each([
    [{}, 'abcde'],
    [{ matteState: 'with_mat' }, 'acd'],
    [{ matteState: 'no_mat' }, 'be'],
    [{ matteType: 'modern', matteColor: 'navy' }, 'a'],
    [{ filterId: 'Ink' }, 'c'],
  ] as const)('with the filters %j contains the pieces %s', (filters, ids) => {
    expect(filterTvArt(items, filters, known).map(({ id }) => id)).toEqual([...ids])
  })
})
