import type { TvPiece } from './tvPieces'
import type { SettingsByContentId } from './pieceSettings'
import { parseMatteId, type ParsedMatteId } from '../../mattes/mattes'

/**
 * The result of comparing one property of several pieces, for example their matte. "uniform": all pieces have the same
 * `value`. "mixed": the values differ, and `value` is null. "empty": there are no pieces.
 */
export interface UniformValue {
  kind: 'empty' | 'uniform' | 'mixed'
  value: string | null
}

export interface TvArtInspectorState {
  totalCount: number
  firstItem: TvPiece | null
  singleSelected: boolean
  deletableCount: number
  matte: {
    state: UniformValue['kind']
    matteId: string | null
    parsed: ParsedMatteId | null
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

/** Says whether all values are the same, and returns the value if they are. */
export function getUniformValue(values: readonly unknown[]): UniformValue {
  const texts = values.map((value) => (value == null ? null : String(value)))
  const [first] = texts
  if (first === undefined) return { kind: 'empty', value: null }
  return texts.every((text) => text === first)
    ? { kind: 'uniform', value: first }
    : { kind: 'mixed', value: null }
}

/** What the selected pieces have in common, and which changes they allow. */
export function buildTvArtInspectorState(
  selected: readonly TvPiece[],
  settings: SettingsByContentId,
): TvArtInspectorState {
  const entries = selected.flatMap((piece) => settings.get(piece.content_id) ?? [])

  const eligible = entries.filter((entry) => entry.supportsMattes === true)
  const matte = getUniformValue(eligible.map((entry) => entry.matteId ?? 'none'))

  const errors = entries.flatMap(({ contentId, filterError }) =>
    filterError ? { contentId, message: filterError } : [],
  )
  const filter = getUniformValue(entries.map((entry) => entry.filterId))
  const isUnknown = filter.kind === 'uniform' && filter.value === null
  return {
    totalCount: selected.length,
    firstItem: selected[0] ?? null,
    singleSelected: selected.length === 1,
    deletableCount: entries.filter((entry) => entry.isDeletable === true).length,
    matte: {
      state: matte.kind,
      matteId: matte.value,
      parsed: matte.kind === 'uniform' ? parseMatteId(matte.value) : null,
      eligibleCount: eligible.length,
      ineligibleCount: entries.length - eligible.length,
    },
    filter: {
      state: errors.length ? 'unavailable' : isUnknown ? 'unknown' : filter.kind,
      filterId: errors.length ? null : filter.value,
      unresolvedCount: errors.length,
      errors,
    },
  }
}
