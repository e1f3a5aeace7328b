/*
 * Derives display texts, mat details, selection summaries and filter options from pieces whose
 * fields may be missing or malformed. Raw fields pass through `label`, which makes blank and
 * non-string values null, so that chains of `??` can move on to the next source. The mat of a
 * library piece is read from the piece, whereas its photo filter, and everything in the selection
 * summary beyond the pieces themselves, comes from a settings map looked up by `keyOf`. Building
 * the options and filtering the list share `matteOf` and the same treatment of filter errors, so
 * an option's count matches what choosing it alone shows. Nothing here changes its input or keeps
 * state between calls.
 */
import type {
  FilterOption,
  TvPiece,
  ParsedTvMatteId,
  SettingsMap,
  TvArtInspectorState,
  TvArtFilterOptions,
  TvArtFilters,
  TvArtMetadataRow,
  UniformValue,
} from './artTypes'

/** A piece as described by the TV or the host. Fields may be missing or have unexpected types. */
type Described = Readonly<Record<string, unknown>>

/**
 * Uses `||` for the last step because a blank string must become null too. With "" the `??` chains
 * below would stop too early.
 */
const label = (value: unknown) => (typeof value === 'string' ? value.trim() : '') || null
const listOf = <T>(value: readonly T[] | null | undefined): readonly T[] =>
  Array.isArray(value) ? value : []

const contentIdOf = (item: Described) => label(item.content_id) ?? label(item.contentId)
/**
 * Has to give the key under which the settings map stores the piece. Unlike `contentIdOf`, it
 * falls back to `id`.
 */
const keyOf = (item: Described) => label(item.content_id) ?? label(item.id) ?? ''
/**
 * A blank `matte_id` gives way to the portrait mat. If that is blank too, the type is "none".
 */
const matteOf = (item: Described) => splitMatteId(label(item.matte_id) ?? item.portrait_matte_id)

/** True for ids that a TV has generated. They mean nothing to users. */
function isSamsungGeneratedArtId(value: unknown): boolean {
  return /^(MY[_-]|SAM-)/i.test(label(value) ?? '')
}

export function getTvArtDisplayTitle(item: Described = {}): string {
  const contentId = contentIdOf(item)
  // A title that only repeats an id tells the user nothing, so the search goes on to the file name
  // and then the name.
  const given = [item.title, item.file_name, item.name]
    .map(label)
    .find((text) => text && text !== contentId && !isSamsungGeneratedArtId(text))
  // Matches capitals only, unlike `isSamsungGeneratedArtId`. An item can also count as uploaded by
  // its category when its content id has another form.
  const isUploaded =
    /^MY[_-]/.test(contentId ?? '') || /^MY-C/.test(label(item.category_id) ?? label(item.categoryId) ?? '')
  // `display_title` wins without the check for generated ids. The content id is shown only for
  // pieces that don't count as uploaded.
  return label(item.display_title) ?? given ?? (isUploaded ? 'Uploaded photo' : (contentId ?? 'Artwork'))
}

export function getTvArtDisplayMeta(item: Described = {}): string {
  // The source is left out when there is no content id. Filtering before joining avoids a dangling
  // " - ".
  return [contentIdOf(item) && label(item.display_source), contentIdOf(item)].filter(Boolean).join(' - ')
}

const metadataRows = [
  ['Artist', 'artist_name'],
  ['Date', 'date_created'],
  ['Medium', 'medium'],
  ['Dimensions', 'dimensions'],
  ['Location', 'museum_location'],
  ['Department', 'department'],
  ['Movement', 'art_movement'],
  ['Style', 'style'],
  ['Period', 'period'],
  ['Genre', 'genre'],
  ['Classification', 'classification'],
  ['Accession', 'accession_number'],
  ['Source ID', 'source_object_id'],
  ['Tags', 'tags'],
] as const

/** The known facts about a piece as labelled rows. The title comes first. */
export function getTvArtMetadataRows(item: Described = {}): TvArtMetadataRow[] {
  const known = item.display_metadata
  // `typeof` gives "object" for arrays and null as well. Arrays are ruled out here, and null
  // passes through to the optional access below.
  const metadata = (typeof known === 'object' && !Array.isArray(known) ? known : null) as Described | null
  const rows: [string, unknown][] = [
    ['Title', getTvArtDisplayTitle(item)],
    ['Source', label(item.display_source) ?? label(item.source) ?? item.source_name],
    ...metadataRows.map(([name, field]): [string, unknown] => [name, metadata?.[field]]),
    ['TV ID', contentIdOf(item)],
  ]
  // Rows without readable text are dropped here, so the list above can name each field without
  // checking it.
  return rows.flatMap(([name, value]) => {
    const text = readable(value)
    return text ? { label: name, value: text } : []
  })
}

function readable(value: unknown): string | null {
  // Only text entries of a list survive: ["sea", " ", 4, "dusk"] becomes "sea, dusk". A list with
  // no text gives null rather than "".
  if (Array.isArray(value)) return value.map(label).filter(Boolean).join(', ') || null
  // Zero is kept, since it becomes the non-empty text "0". NaN, booleans and objects end up as
  // null.
  return Number.isFinite(value) ? String(value) : label(value)
}

/** Turns "modernthin" into "Modern Thin". */
export function tvMatteLabel(id: string | null | undefined): string {
  // The inserted spaces mark where words begin, and each word then gets one capital: "modernthin"
  // becomes "modern Thin", then "Modern Thin". An id that starts with "box" gets a leading space,
  // which the final trim removes.
  return (id ?? '')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .replace(/thin/gi, ' Thin')
    .replace(/wide/gi, ' Wide')
    .replace(/box/gi, ' Box')
    .split(' ')
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase())
    .join(' ')
    .trim()
}

/** Splits an id such as "modern_navy" into the mat's type and, after the last underscore, its colour. */
function splitMatteId(value: unknown): Pick<ParsedTvMatteId, 'matteId' | 'typeId' | 'colorId'> {
  const matteId = label(value) ?? 'none'
  const pieces = matteId.split('_').filter(Boolean)
  // `pop` also removes the colour from `pieces`, so this must run before the type is joined from
  // what is left. "modern_navy" leaves ["modern"], while "shadowbox" has one part and no colour.
  const colorId = pieces.length > 1 ? pieces.pop()! : null
  return { matteId, typeId: colorId ? pieces.join('') : matteId, colorId }
}

export function parseTvMatteId(value: unknown): ParsedTvMatteId {
  const ids = splitMatteId(value)
  return {
    ...ids,
    typeLabel: tvMatteLabel(ids.typeId),
    colorLabel: ids.colorId ? tvMatteLabel(ids.colorId) : 'None',
  }
}

export function getUniformValue(values?: readonly unknown[] | null): UniformValue {
  // Undefined becomes null here, so `first` below is undefined only for an empty list. Comparing
  // as text makes 1 and "1" equal.
  const texts = listOf(values).map((value) => (value == null ? null : String(value)))
  const [first] = texts
  if (first === undefined) return { kind: 'empty', value: null }
  return texts.every((text) => text === first)
    ? { kind: 'uniform', value: first }
    : { kind: 'mixed', value: null }
}

/** What the selected pieces have in common, and which changes they allow. */
export function buildTvArtInspectorState(
  selected?: readonly TvPiece[] | null,
  settings?: SettingsMap | null,
): TvArtInspectorState {
  const items = listOf(selected)
  // Pieces without settings drop out, so the counts based on `entries` can add up to less than
  // `totalCount`.
  const entries = items.flatMap((item) => settings?.get(keyOf(item)) ?? [])

  // Pieces that can't have a mat must not turn the common mat into "mixed". A missing
  // `supportsMattes` counts as unsupported.
  const eligible = entries.filter((entry) => entry.supportsMattes === true)
  const matte = getUniformValue(eligible.map((entry) => entry.matteId ?? 'none'))

  const errors = entries.flatMap(({ contentId, filterError }) =>
    filterError ? { contentId, message: filterError } : [],
  )
  const filter = getUniformValue(entries.map((entry) => entry.filterId))
  // A mixed result has the value null too, so the kind has to be checked as well.
  const isUnknown = filter.kind === 'uniform' && filter.value === null
  return {
    totalCount: items.length,
    firstItem: items[0] ?? null,
    singleSelected: items.length === 1,
    deletableCount: entries.filter((entry) => entry.isDeletable === true).length,
    matte: {
      state: matte.kind,
      matteId: matte.value,
      parsed: matte.kind === 'uniform' ? parseTvMatteId(matte.value) : null,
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

/** The options for each filter, with the number of matching pieces. */
export function buildTvArtFilterOptions(
  items?: readonly Described[] | null,
  settings?: SettingsMap | null,
): TvArtFilterOptions {
  const types = new Map<string, number>()
  const colors = new Map<string, number>()
  const filters = new Map<string, number>()
  let noMatCount = 0
  let unavailableFilterCount = 0
  const count = (counts: Map<string, number>, id: string) => counts.set(id, (counts.get(id) ?? 0) + 1)

  const pieces = listOf(items)
  for (const item of pieces) {
    const { typeId, colorId } = matteOf(item)
    // A mat without a colour counts towards its type only, so the colour counts can add up to less
    // than `withMatCount`.
    if (typeId === 'none') noMatCount++
    else {
      count(types, typeId)
      if (colorId) count(colors, colorId)
    }
    const entry = settings?.get(keyOf(item))
    // The error is tested first, so a piece with both an error and a filter id is not offered
    // under that filter. Pieces with neither are not counted at all.
    if (entry?.filterError) unavailableFilterCount++
    else if (entry?.filterId != null) count(filters, entry.filterId)
  }

  return {
    withMatCount: pieces.length - noMatCount,
    noMatCount,
    matteTypes: optionsOf(types, tvMatteLabel),
    matteColors: optionsOf(colors, tvMatteLabel),
    filterTypes: optionsOf(filters, (id) => (id === 'None' ? 'None (Original)' : id)).sort(
      (a, b) => Number(b.id === 'None') - Number(a.id === 'None'),
    ),
    unavailableFilterCount,
  }
}

function optionsOf(counts: Map<string, number>, labelOf: (id: string) => string): FilterOption[] {
  // Sorts by the text the user reads, not by id. The later sort that moves "None" to the front is
  // stable and keeps this order for the others.
  return [...counts]
    .map(([id, count]) => ({ id, label: labelOf(id), count }))
    .sort((a, b) => a.label.localeCompare(b.label))
}

export function filterTvArt<Item extends Described>(
  items?: readonly Item[] | null,
  filters: Partial<TvArtFilters> = {},
  settings?: SettingsMap | null,
): Item[] {
  // A filter that isn't given is "all" and restricts nothing.
  const { matteState = 'all', matteType = 'all', matteColor = 'all', filterId = 'all' } = filters
  return listOf(items).filter((item) => {
    const { typeId, colorId } = matteOf(item)
    const entry = settings?.get(keyOf(item))
    // A piece must meet each condition. For "no_mat" the first comparison is false === false when
    // the type is "none", which keeps the piece. A chosen photo filter excludes pieces with
    // unknown settings, because undefined equals no filter id.
    return (
      (matteState === 'all' || (matteState === 'with_mat') === (typeId !== 'none')) &&
      (matteType === 'all' || typeId === matteType) &&
      (matteColor === 'all' || colorId === matteColor) &&
      (filterId === 'all' || (!entry?.filterError && entry?.filterId === filterId))
    )
  })
}
