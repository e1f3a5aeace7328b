/*
 * Checks that the filters stay consistent with each other and with the options on offer. Rows and
 * expectations name only the fields that differ from the defaults.
 */
import { expect, test } from 'vitest'
import { DEFAULT_TV_ART_FILTERS } from './tvPieces'
import type { TvArtFilters } from './artTypes'
import { changeTvArtFilter, resetMissingFilters } from './tvArtFilters'
import { buildTvArtFilterOptions } from './tvArtDisplay'

const filters = (more: Partial<TvArtFilters> = {}) => ({ ...DEFAULT_TV_ART_FILTERS, ...more })

// Clearing the mat type also lifts "with_mat", unless a colour still needs it, as "navy" does in
// the third row. A photo filter leaves the mat state alone.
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
  expect(changeTvArtFilter(filters(before), field, value)).toEqual(filters(after))
})

test('filters are reset when their options are no longer offered', () => {
  // The single piece offers just "modern" and "navy", so "sage" is reset, and "Ink" is too because
  // only "Mono" is passed as a photo filter.
  const options = buildTvArtFilterOptions([{ content_id: 'a', matte_id: 'modern_navy' }])
  const chosen = filters({ matteState: 'with_mat', matteType: 'modern', matteColor: 'sage', filterId: 'Ink' })
  expect(resetMissingFilters(chosen, options, ['Mono'])).toEqual(
    filters({ matteState: 'with_mat', matteType: 'modern' }),
  )
  const offered = filters({ matteColor: 'navy', filterId: 'Mono' })
  // With nothing to reset, the same object comes back, not an equal copy.
  expect(resetMissingFilters(offered, options, ['Mono'])).toBe(offered)
})
