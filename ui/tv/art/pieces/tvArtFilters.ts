import type { PhotoFilter } from '../../../../shared/bridge/tv'
import { isMyPhotosArtItem } from '../../../../shared/tvArtItemRules'
import { isStoreArt, listedMatteIdOf, type TvPiece } from './tvPieces'
import type { SettingsByContentId } from './pieceSettings'
import { splitMatteId, formatMatteLabel } from '../../mattes/mattes'
import { photoFilterOptions } from './photoFilters'

/** The screen shows either the user's own photos on the TV, or the art from Samsung's store. */
export type TvArtScope = 'my_photos' | 'store'

/** The chosen filters. "all" means that a filter is off. */
export interface TvArtFilters {
  matteState: 'all' | 'with_mat' | 'no_mat'
  matteType: string
  matteColor: string
  filterId: string
}

export interface FilterOption {
  id: string
  label: string
  count: number
}

export interface TvArtFilterOptions {
  withMatCount: number
  noMatCount: number
  matteTypes: FilterOption[]
  matteColors: FilterOption[]
  filterTypes: FilterOption[]
  unavailableFilterCount: number
}

export const DEFAULT_TV_ART_FILTERS: TvArtFilters = {
  matteState: 'all',
  matteType: 'all',
  matteColor: 'all',
  filterId: 'all',
}

export const piecesInScope = (items: readonly TvPiece[], scope: TvArtScope): TvPiece[] =>
  items.filter(scope === 'my_photos' ? isMyPhotosArtItem : isStoreArt)

/**
 * Changes one filter. Choosing a type or colour of mattes also limits the list to pieces with a matte. Choosing "no
 * mat" resets the type and colour.
 */
export function changeTvArtFilterAndDependents<Field extends keyof TvArtFilters>(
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
 * Resets the matte type and colour if no piece has them any more, and the photo filter if the TV doesn't offer it.
 * Without this, the list could be empty.
 */
export function withMissingFiltersReset(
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

type FilteredPiece = Pick<TvPiece, 'content_id' | 'matte_id' | 'portrait_matte_id'>

/**
 * The options for each filter, with the number of matching pieces. Mattes are read from the pieces, only photo filters
 * from `settings`.
 */
export function buildTvArtFilterOptions(
  pieces: readonly FilteredPiece[],
  settings: SettingsByContentId = new Map(),
): TvArtFilterOptions {
  const types = new Map<string, number>()
  const colors = new Map<string, number>()
  const filters = new Map<string, number>()
  let noMatCount = 0
  let unavailableFilterCount = 0
  const count = (counts: Map<string, number>, id: string) => counts.set(id, (counts.get(id) ?? 0) + 1)

  for (const piece of pieces) {
    const { typeId, colorId } = splitMatteId(listedMatteIdOf(piece))
    if (typeId === 'none') noMatCount++
    else {
      count(types, typeId)
      if (colorId) count(colors, colorId)
    }
    const entry = settings.get(piece.content_id)
    if (entry?.filterError) unavailableFilterCount++
    else if (entry?.filterId != null) count(filters, entry.filterId)
  }

  return {
    withMatCount: pieces.length - noMatCount,
    noMatCount,
    matteTypes: toSortedOptions(types, formatMatteLabel),
    matteColors: toSortedOptions(colors, formatMatteLabel),
    filterTypes: toSortedOptions(filters, (id) => (id === 'None' ? 'None (Original)' : id)).sort(
      (a, b) => Number(b.id === 'None') - Number(a.id === 'None'),
    ),
    unavailableFilterCount,
  }
}

function toSortedOptions(counts: Map<string, number>, labelOf: (id: string) => string): FilterOption[] {
  return [...counts]
    .map(([id, count]) => ({ id, label: labelOf(id), count }))
    .sort((a, b) => a.label.localeCompare(b.label))
}

/** The pieces that match all filters. Mattes are read from the pieces, only photo filters from `settings`. */
export function filterTvArt<Piece extends FilteredPiece>(
  pieces: readonly Piece[],
  filters: Partial<TvArtFilters>,
  settings: SettingsByContentId,
): Piece[] {
  const { matteState = 'all', matteType = 'all', matteColor = 'all', filterId = 'all' } = filters
  return pieces.filter((piece) => {
    const { typeId, colorId } = splitMatteId(listedMatteIdOf(piece))
    const entry = settings.get(piece.content_id)
    return (
      (matteState === 'all' || (matteState === 'with_mat') === (typeId !== 'none')) &&
      (matteType === 'all' || typeId === matteType) &&
      (matteColor === 'all' || colorId === matteColor) &&
      (filterId === 'all' || (!entry?.filterError && entry?.filterId === filterId))
    )
  })
}

/**
 * Adds the selected pieces that don't match the filters. A selected piece can stop matching, for example when it gets
 * another matte, but the user must still see what "Delete" deletes. Returns `matching` itself if it has all selected
 * pieces.
 */
export function withSelectedPiecesAdded<Piece extends Pick<TvPiece, 'id'>>(
  matching: readonly Piece[],
  selected: Readonly<Record<string, unknown>>,
  pieces: readonly Piece[],
): readonly Piece[] {
  const isMatching = new Set(matching)
  const shown = pieces.filter((piece) => isMatching.has(piece) || piece.id in selected)
  return shown.length === matching.length ? matching : shown
}
