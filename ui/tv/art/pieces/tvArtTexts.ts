import { trimmedOrNull } from '../../../../shared/trimmedOrNull'
import { isSamsungGeneratedArtId } from '../../../../shared/tvArtItemRules'
import { sourceName } from '../../../window/sourceName'

export interface TvArtMetadataRow {
  label: string
  value: string
}

/** A piece as described by the TV or the host. Fields may be missing or have unexpected types. */
type Described = Readonly<Record<string, unknown>>

const contentIdOf = (item: Described) => trimmedOrNull(item.content_id) ?? trimmedOrNull(item.contentId)

export function getTvArtDisplayTitle(item: Described = {}): string {
  const contentId = contentIdOf(item)
  const given = [item.title, item.file_name, item.name]
    .map(trimmedOrNull)
    .find((text) => text && text !== contentId && !isSamsungGeneratedArtId(text))
  const isUploaded =
    /^MY[_-]/.test(contentId ?? '') ||
    /^MY-C/.test(trimmedOrNull(item.category_id) ?? trimmedOrNull(item.categoryId) ?? '')
  return (
    trimmedOrNull(item.display_title) ?? given ?? (isUploaded ? 'Uploaded photo' : (contentId ?? 'Artwork'))
  )
}

const generalTitles = ['Uploaded photo', 'Artwork']

/** The piece's own title. Null if it has none, so that only a general text or its id could be shown. */
export function getTvArtTitleOrNull(item: Described): string | null {
  const title = getTvArtDisplayTitle(item)
  return generalTitles.includes(title) || title === contentIdOf(item) ? null : title
}

export function formatTvArtSourceAndId(item: Described = {}): string {
  const contentId = contentIdOf(item)
  const source = trimmedOrNull(item.display_source)
  return [contentId && source && sourceName(source), contentId].filter(Boolean).join(' - ')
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
  const metadata = (typeof known === 'object' && !Array.isArray(known) ? known : null) as Described | null
  const source = [item.display_source, item.source, item.source_name].map(trimmedOrNull).find(Boolean)
  const rows: [string, unknown][] = [
    ['Title', getTvArtDisplayTitle(item)],
    ['Source', source && sourceName(source)],
    ...metadataRows.map(([name, field]): [string, unknown] => [name, metadata?.[field]]),
    ['TV ID', contentIdOf(item)],
  ]
  return rows.flatMap(([name, value]) => {
    const text = toTextOrNull(value)
    return text ? { label: name, value: text } : []
  })
}

function toTextOrNull(value: unknown): string | null {
  if (Array.isArray(value)) return value.map(trimmedOrNull).filter(Boolean).join(', ') || null
  return Number.isFinite(value) ? String(value) : trimmedOrNull(value)
}
