import type { Artwork, ArtworkMetadata } from '../../../shared/artwork'
import { shownSourceOf } from '../../../shared/artworkReaders'

const sourceNames: Record<string, string> = {
  wikimedia: 'Wikimedia',
  unsplash: 'Unsplash',
  smithsonian: 'Smithsonian',
  met: 'The Met',
  popular: 'Popular',
  collection: 'Collection',
  'ai-art': 'AI Art',
}

export function sourceNameOf(image: Artwork): string | null {
  const source = shownSourceOf(image)?.trim()
  if (!source) return null
  return sourceNames[source.toLowerCase()] ?? source[0]!.toUpperCase() + source.slice(1)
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

/** The known facts about a picture, in the order of a museum's wall label. The picture's id comes last. */
export function detailsOf(image: Artwork): [label: string, text: string][] {
  const metadata = metadataOf(image)
  const id = metadata.source_object_id || image.image_id || image.remoteImageId || image.id
  const rows: [string, unknown][] = [
    ...details.map(([label, field]): [string, unknown] => [label, metadata[field]]),
    ['Source ID', id],
  ]
  return rows.flatMap(([label, value]) => {
    const text = textOf(value)
    return text ? [[label, text]] : []
  })
}

export function tagsOf(image: Artwork): string[] {
  const { tags } = metadataOf(image)
  return textsOf(typeof tags === 'string' ? tags.split(',') : tags)
}

const metadataOf = ({ metadata }: Artwork): ArtworkMetadata =>
  typeof metadata === 'object' && metadata !== null && !Array.isArray(metadata) ? metadata : {}

const textsOf = (items: unknown): string[] =>
  Array.isArray(items)
    ? items.flatMap((item: unknown) => (typeof item === 'string' && item.trim()) || [])
    : []

function textOf(value: unknown): string {
  if (typeof value === 'number') return Number.isFinite(value) ? String(value) : ''
  return typeof value === 'string' ? value.trim() : textsOf(value).join(', ')
}
