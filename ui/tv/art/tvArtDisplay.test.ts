/*
 * Pins down how loosely described TV pieces become titles, detail rows, mat labels, a summary of a
 * selection, and filter options. The first tests pass plain objects straight to one function each.
 * The selection and library tests pair pieces with a settings map, because mats in the library
 * come from the piece itself while photo filters come from that map. Both helpers below build such
 * input with just the fields these functions read.
 */
import { describe, expect, test } from 'vitest'
import type { ArtItemSettingsEntry, TvPiece } from './artTypes'
import {
  buildTvArtInspectorState,
  buildTvArtFilterOptions,
  filterTvArt,
  tvMatteLabel,
  getTvArtDisplayMeta,
  getTvArtDisplayTitle,
  getTvArtMetadataRows,
  getUniformValue,
  parseTvMatteId,
} from './tvArtDisplay'

const piece = (id: string, matte_id = 'none') => ({ id, content_id: id, matte_id }) as unknown as TvPiece
/**
 * Keyed by content id, which is what the functions look up for a piece. A later entry with the
 * same id would replace an earlier one.
 */
const settings = (...entries: ArtItemSettingsEntry[]) =>
  new Map(entries.map((entry) => [entry.contentId, entry]))

// A blank display title counts as missing. Generated ids are skipped as titles in upper or lower
// case, even when they differ from the piece's own id, as "my_f0007" does. The check for uploads
// is case-sensitive, so "my-c0002" falls through to the content id "X1".
test.each([
  [{ display_title: 'Evening', title: 'Other' }, 'Evening'],
  [{ display_title: ' ', title: 'MY_F0003', content_id: 'MY_F0003' }, 'Uploaded photo'],
  [{ title: 'my_f0007', file_name: 'Sea.jpg', content_id: 'MY_F0003' }, 'Sea.jpg'],
  [{ title: 'SAM-F0206', content_id: 'SAM-F0206' }, 'SAM-F0206'],
  [{ content_id: 'X1', category_id: 'MY-C0002' }, 'Uploaded photo'],
  [{ content_id: 'X1', category_id: 'my-c0002' }, 'X1'],
  [{}, 'Artwork'],
])('%j is called %s', (item, title) => {
  expect(getTvArtDisplayTitle(item)).toBe(title)
})

test("the second line has the source before the TV's id", () => {
  expect(getTvArtDisplayMeta({ content_id: 'MY_F1', display_source: 'The Met' })).toBe('The Met - MY_F1')
  expect(getTvArtDisplayMeta({ content_id: 'MY_F1' })).toBe('MY_F1')
})

test('the details start with the title and leave out empty values', () => {
  // Each field covers one rule: blank and non-string tags are dropped, a number becomes text, and
  // an empty string or a plain object gives no row.
  const display_metadata = { tags: ['sea', ' ', 4, 'dusk'], date_created: 1887, medium: '', genre: { a: 1 } }
  expect(
    getTvArtMetadataRows({ title: 'Sea', content_id: 'MY_F1', source: 'Met', display_metadata }),
  ).toEqual([
    { label: 'Title', value: 'Sea' },
    { label: 'Source', value: 'Met' },
    { label: 'Date', value: '1887' },
    { label: 'Tags', value: 'sea, dusk' },
    { label: 'TV ID', value: 'MY_F1' },
  ])
  // An array is no metadata record, so only the title row remains, with its fallback text.
  expect(getTvArtMetadataRows({ display_metadata: ['Met'] })).toEqual([{ label: 'Title', value: 'Artwork' }])
})

// Only "thin", "wide", "box" and a change from lower to upper case start a new word, so
// "redorange" stays one word.
test.each([
  ['modernthin', 'Modern Thin'],
  ['modernwide', 'Modern Wide'],
  ['shadowbox', 'Shadow Box'],
  ['redorange', 'Redorange'],
  ['skyBlue', 'Sky Blue'],
  ['', ''],
])('the mat id %s reads %s', (id, text) => {
  expect(tvMatteLabel(id)).toBe(text)
})

// The colour is what follows the last underscore, and the parts before it are joined without one:
// "a_b_navy" gives "ab" and "navy". "_navy" has just one non-empty part, so the whole id stays the
// type and there is no colour.
test.each([
  [undefined, 'none', null, 'None', 'None'],
  ['  ', 'none', null, 'None', 'None'],
  ['modern_navy', 'modern', 'navy', 'Modern', 'Navy'],
  ['shadowbox', 'shadowbox', null, 'Shadow Box', 'None'],
  ['a_b_navy', 'ab', 'navy', 'Ab', 'Navy'],
  ['_navy', '_navy', null, '_navy', 'None'],
  ['None', 'None', null, 'None', 'None'],
])('the mat id %s is split into type and colour', (id, typeId, colorId, typeLabel, colorLabel) => {
  expect(parseTvMatteId(id)).toMatchObject({ typeId, colorId, typeLabel, colorLabel })
})

test('values are reported as uniform, mixed or empty', () => {
  expect(getUniformValue([])).toEqual({ kind: 'empty', value: null })
  // A list of missing values is uniform with the value null, which differs from a list without
  // values.
  expect(getUniformValue([null, undefined])).toEqual({ kind: 'uniform', value: null })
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
  const other = {
    contentId: 'b',
    matteId: 'none',
    filterId: 'Ink',
    supportsMattes: false,
    isDeletable: false,
  }

  // Piece "c" has no settings, so it counts only towards the total. Piece "b" supports no mats, so
  // its "none" is not compared with "modern_navy" and the mat stays uniform.
  test('is described by those pieces whose settings are known', () => {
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

  // Both pieces have "Ink", but the error on "b" outweighs the match. Without an error, a filter
  // id of null gives "unknown".
  test('has no photo filter to change while the filter of one piece can not be read', () => {
    const unreadable = { ...other, filterError: 'Busy' }
    expect(buildTvArtInspectorState([piece('a'), piece('b')], settings(one, unreadable)).filter).toEqual({
      state: 'unavailable',
      filterId: null,
      unresolvedCount: 1,
      errors: [{ contentId: 'b', message: 'Busy' }],
    })
    const unread = settings({ contentId: 'a', filterId: null })
    expect(buildTvArtInspectorState([piece('a')], unread).filter.state).toBe('unknown')
  })
})

describe('the library', () => {
  // Piece "c" has an empty mat id, so its portrait mat counts. Piece "e" gets no settings below.
  const items = [
    piece('a', 'modern_navy'),
    piece('b'),
    { ...piece('c', ''), portrait_matte_id: 'squares_navy' },
    piece('d', 'modern_polar'),
    piece('e'),
  ]
  const known = settings(
    { contentId: 'a', filterId: 'Mono' },
    { contentId: 'b', filterId: 'None' },
    { contentId: 'c', filterId: 'Ink' },
    { contentId: 'd', filterId: 'Ink', filterError: 'Busy' },
  )

  test('counts the pieces for each filter option', () => {
    // The mats of "a", "c" and "d" give modern 2, squares 1, navy 2 and polar 1. "d" counts as
    // unavailable in spite of its "Ink", and "e" adds to no photo filter count. The order matters
    // too: "None" comes before the alphabetical rest.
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

  // Conditions are combined, so modern and navy leave only "a": "c" shares just the colour and "d"
  // just the type. "Ink" leaves out "d", because its filter has an error.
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
