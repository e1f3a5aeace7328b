import type { Artwork, ArtworkMetadata } from '../../../shared/artwork'
import { hasOnlineOriginal, sourceOfRecord } from '../../../shared/artwork/artworkReaders'
import type { Size } from '../../../shared/bridge/pictures'
import { isOwnPhotoOrRender } from '../../collections/records/accountImageRecords'
import { sourceName } from '../../window/sourceName'

export function sourceNameOf(image: Artwork): string | null {
  const source = sourceOfRecord(image)?.trim()
  return source ? sourceName(source) : null
}

const details: [label: string, field: keyof ArtworkMetadata][] = [
  ['Medium', 'medium'],
  ['Dimensions', 'dimensions'],
  ['Location', 'museum_location'],
  ['Department', 'department'],
  ['Movement', 'art_movement'],
  ['Style', 'style'],
  ['Period', 'period'],
  ['Genre', 'genre'],
  ['Classification', 'classification'],
  ['Credit', 'credit_line'],
  ['Accession', 'accession_number'],
]

/** Whether a picture is a file with a photo of the user, and not made from a catalogue picture. */
export const isFileOfOwnPhoto = (image: Artwork): boolean =>
  isOwnPhotoOrRender(image) && !hasOnlineOriginal(image)

/**
 * The rows of the preview's section "Details". The title, artist and year of a catalogue picture aren't among them,
 * because the preview shows them above. Own photos have a name, a size and a date.
 */
export function detailsOf(image: Artwork, ownPhotoSize: Size | null = null): [label: string, text: string][] {
  if (isFileOfOwnPhoto(image)) return ownPhotoDetails(image, ownPhotoSize)
  const metadata = metadataOf(image)
  const id = metadata.source_object_id || image.original?.id || image.id
  const rows: [string, unknown][] = [
    ...details.map(([label, field]): [string, unknown] => [label, metadata[field]]),
    ['Source ID', id],
  ]
  return rows.flatMap(([label, value]) => {
    const text = displayTextOf(value)
    return text ? [[label, text]] : []
  })
}

function ownPhotoDetails({ title, createdAt }: Artwork, size: Size | null): [label: string, text: string][] {
  const added = new Date(createdAt ?? NaN)
  const rows: [string, string | null | undefined | false][] = [
    ['Name', title],
    ['Size', size && `${size.width} × ${size.height}`],
    ['Added', !Number.isNaN(added.getTime()) && added.toLocaleDateString(undefined, { dateStyle: 'long' })],
  ]
  return rows.flatMap(([label, text]) => (text ? [[label, text]] : []))
}

export function tagsOf(image: Artwork): string[] {
  const { tags } = metadataOf(image)
  return trimmedTextsOf(typeof tags === 'string' ? tags.split(',') : tags)
}

const metadataOf = ({ metadata }: Artwork): ArtworkMetadata =>
  typeof metadata === 'object' && metadata !== null && !Array.isArray(metadata) ? metadata : {}

const trimmedTextsOf = (items: unknown): string[] =>
  Array.isArray(items)
    ? items.flatMap((item: unknown) => (typeof item === 'string' && item.trim()) || [])
    : []

function displayTextOf(value: unknown): string {
  if (typeof value === 'number') return Number.isFinite(value) ? String(value) : ''
  return typeof value === 'string' ? value.trim() : trimmedTextsOf(value).join(', ')
}
