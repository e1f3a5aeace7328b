import type { ArtItemSettings, LabelledTvArtItem } from '../../../shared/bridge/tv'

/** A piece in a TV's library. `id` repeats the content id, because selections identify their items by `id`. */
export type TvPiece = LabelledTvArtItem & { id: string }

/** The mat and photo filter of a piece, as far as they are known. */
export type ArtItemSettingsEntry = Pick<ArtItemSettings, 'contentId'> & Partial<ArtItemSettings>

/** Settings by content id. */
export type SettingsMap = ReadonlyMap<string, ArtItemSettingsEntry>

export interface ParsedTvMatteId {
  matteId: string
  typeId: string
  colorId: string | null
  typeLabel: string
  colorLabel: string
}

export interface UniformValue {
  kind: 'empty' | 'uniform' | 'mixed'
  value: string | null
}

export interface TvArtMetadataRow {
  label: string
  value: string
}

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

export interface TvArtInspectorState {
  totalCount: number
  firstItem: TvPiece | null
  singleSelected: boolean
  deletableCount: number
  matte: {
    state: UniformValue['kind']
    matteId: string | null
    parsed: ParsedTvMatteId | null
    eligibleCount: number
    ineligibleCount: number
  }
  filter: {
    state: UniformValue['kind'] | 'unknown' | 'unavailable'
    filterId: string | null
    unresolvedCount: number
    errors: { contentId: string; message: string }[]
  }
}
