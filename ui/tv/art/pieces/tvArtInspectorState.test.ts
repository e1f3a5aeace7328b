/*
 * Checks the summary of a selection: what its pieces have in common, and what can be changed.
 * Pieces and settings are matched by content id, and of the counts, a piece without settings adds
 * only to `totalCount`.
 */
import { describe, expect, test } from 'vitest'
import { buildTvArtInspectorState, getUniformValue } from './tvArtInspectorState'
import type { TvPiece } from './tvPieces'
import type { TvPieceSettings } from './pieceSettings'

const piece = (id: string, matte_id = 'none') => ({ id, content_id: id, matte_id }) as unknown as TvPiece
const settings = (...entries: TvPieceSettings[]) => new Map(entries.map((entry) => [entry.contentId, entry]))

test('values are reported as uniform, mixed or empty', () => {
  expect(getUniformValue([])).toEqual({ kind: 'empty', value: null })
  // Null and undefined count as the same value, which differs from having no values.
  expect(getUniformValue([null, undefined])).toEqual({ kind: 'uniform', value: null })
  // Values are compared as text.
  expect(getUniformValue([1, '1'])).toEqual({ kind: 'uniform', value: '1' })
  expect(getUniformValue(['a', null])).toEqual({ kind: 'mixed', value: null })
})

describe('a selection', () => {
  const one = {
    contentId: 'a',
    matteId: 'modern_navy',
    filterId: 'Ink',
    supportsMattes: true,
    isDeletable: true,
  }
  // This piece takes no matte, so its "none" doesn't make the matte mixed.
  const other = {
    contentId: 'b',
    matteId: 'none',
    filterId: 'Ink',
    supportsMattes: false,
    isDeletable: false,
  }

  test('is described by those pieces whose settings are known', () => {
    // Piece c has no settings, so the eligible and ineligible pieces add up to 2, not 3.
    expect(
      buildTvArtInspectorState([piece('a'), piece('b'), piece('c')], settings(one, other)),
    ).toMatchObject({
      totalCount: 3,
      deletableCount: 1,
      matte: { state: 'uniform', parsed: { colorId: 'navy' }, eligibleCount: 1, ineligibleCount: 1 },
      filter: { state: 'uniform', filterId: 'Ink' },
    })
    expect(buildTvArtInspectorState([piece('a')], new Map())).toMatchObject({
      totalCount: 1,
      matte: { state: 'empty', ineligibleCount: 0 },
      filter: { state: 'empty' },
    })
  })

  test('has no photo filter to change while the filter of one piece can not be read', () => {
    // Both pieces have the filter Ink, but a single error hides the shared value.
    const unreadable = { ...other, filterError: 'Busy' }
    expect(buildTvArtInspectorState([piece('a'), piece('b')], settings(one, unreadable)).filter).toEqual({
      state: 'unavailable',
      filterId: null,
      unresolvedCount: 1,
      errors: [{ contentId: 'b', message: 'Busy' }],
    })
    // A filter of null without an error is reported as "unknown", although the values are uniform.
    const unread = settings({ contentId: 'a', filterId: null })
    expect(buildTvArtInspectorState([piece('a')], unread).filter.state).toBe('unknown')
  })
})
