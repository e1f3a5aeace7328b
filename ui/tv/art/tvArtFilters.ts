import type { PhotoFilter } from '../../../shared/bridge/tv'
import { isOwnPhoto, isStoreArt } from './tvPieces'
import type { TvPiece, TvArtFilterOptions, TvArtFilters } from './artTypes'
import { photoFilterOptions } from './photoFilters'

export type TvArtScope = 'my_photos' | 'store'

export const piecesInScope = (items: readonly TvPiece[], scope: TvArtScope): TvPiece[] =>
  items.filter(scope === 'my_photos' ? isOwnPhoto : isStoreArt)

/**
 * Changes one filter. Choosing a mat type or colour also limits the list to pieces with a mat. Choosing "no mat" resets
 * the mat type and colour.
 */
export function changeTvArtFilter<Field extends keyof TvArtFilters>(
  filters: TvArtFilters,
  field: Field,
  value: TvArtFilters[Field],
): TvArtFilters {
  const next = { ...filters, [field]: value }
  if (field === 'matteState' && value === 'no_mat') return { ...next, matteType: 'all', matteColor: 'all' }
  if (field !== 'matteType' && field !== 'matteColor') return next
  const isAnyMat = next.matteType === 'all' && next.matteColor === 'all'
  if (!isAnyMat) return { ...next, matteState: 'with_mat' }
  return next.matteState === 'with_mat' ? { ...next, matteState: 'all' } : next
}

/**
 * Resets filters whose option is no longer offered. Otherwise, the list could be empty, and the user wouldn't see which
 * filter causes that.
 */
export function resetMissingFilters(
  filters: TvArtFilters,
  options: TvArtFilterOptions,
  photoFilters: readonly PhotoFilter[],
): TvArtFilters {
  const isOffered = {
    matteType: options.matteTypes.some(({ id }) => id === filters.matteType),
    matteColor: options.matteColors.some(({ id }) => id === filters.matteColor),
    filterId: photoFilterOptions(photoFilters).some(({ value }) => value === filters.filterId),
  }
  const missing = (['matteType', 'matteColor', 'filterId'] as const).filter(
    (field) => filters[field] !== 'all' && !isOffered[field],
  )
  if (missing.length === 0) return filters
  return { ...filters, ...Object.fromEntries(missing.map((field) => [field, 'all'])) }
}

export const isFiltered = (filters: TvArtFilters): boolean =>
  Object.values(filters).some((value) => value !== 'all')
