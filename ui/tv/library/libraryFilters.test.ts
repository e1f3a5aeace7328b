/*
 * Checks how the library's filters depend on each other and what becomes of a choice that the
 * library no longer offers. Each case names only the fields that differ from
 * DEFAULT_TV_ART_FILTERS.
 */
import { expect, test } from 'vitest'
import { DEFAULT_TV_ART_FILTERS } from './artItems'
import type { TvArtLibraryFilters } from './artTypes'
import { changeLibraryFilter, withoutMissingChoices } from './libraryFilters'
import { buildTvArtLibraryFilterOptions } from './tvArtDisplay'

const filters = (more: Partial<TvArtLibraryFilters> = {}) => ({ ...DEFAULT_TV_ART_FILTERS, ...more })

// A matte type implies "with_mat". Setting it back to "all" drops that state too, unless a colour
// still needs it, and "no_mat" clears both type and colour.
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
  expect(changeLibraryFilter(filters(before), field, value)).toEqual(filters(after))
})

test('filters are reset when their options are no longer offered', () => {
  // The single piece offers the type "modern" and the colour "navy", so "sage" is reset, as is
  // "Ink", which isn't among the photo filters.
  const options = buildTvArtLibraryFilterOptions([{ content_id: 'a', matte_id: 'modern_navy' }])
  const chosen = filters({ matteState: 'with_mat', matteType: 'modern', matteColor: 'sage', filterId: 'Ink' })
  expect(withoutMissingChoices(chosen, options, ['Mono'])).toEqual(
    filters({ matteState: 'with_mat', matteType: 'modern' }),
  )
  // With every choice still on offer, the very same object must come back, so that callers can
  // tell by identity that nothing changed.
  const offered = filters({ matteColor: 'navy', filterId: 'Mono' })
  expect(withoutMissingChoices(offered, options, ['Mono'])).toBe(offered)
})
