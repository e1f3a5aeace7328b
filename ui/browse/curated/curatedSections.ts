import type { CuratedCollection } from './curatedCollections'

interface Section {
  title: string
  icon: string
  order: number
}

const sections: Record<string, Section> = {
  Featured: { order: 0, title: 'Featured', icon: '⭐' },
  Other: { order: 0, title: 'Featured', icon: '⭐' },
  movement: { order: 1, title: 'Movements', icon: '🎨' },
  place: { order: 2, title: 'Places', icon: '🗺️' },
  nature: { order: 3, title: 'Nature & Sky', icon: '🌿' },
  mood: { order: 4, title: 'Moods', icon: '✨' },
  Seasonal: { order: 5, title: 'Seasonal', icon: '🍂' },
  season: { order: 5, title: 'Seasonal', icon: '🍂' },
  Museums: { order: 6, title: 'Museums', icon: '🏛️' },
}

const sectionOf = (type: string): Section =>
  Object.hasOwn(sections, type) ? sections[type]! : { order: 999, title: type, icon: '📚' }

/**
 * Groups collections by type. The sections have a fixed order, with unknown types last. Inside a section, the
 * collections are sorted by the position that the server sends, then by name. Types with the same title share a
 * section.
 */
export function curatedSections(
  collections: readonly CuratedCollection[],
): (Section & { collections: CuratedCollection[] })[] {
  const byTitle = new Map<string, Section & { collections: CuratedCollection[] }>()
  for (const collection of collections) {
    const section = sectionOf(collection.type || 'Other')
    const known = byTitle.get(section.title)
    if (known) known.collections.push(collection)
    else byTitle.set(section.title, { ...section, collections: [collection] })
  }
  const filled = [...byTitle.values()].sort((one, other) => one.order - other.order)
  for (const section of filled) section.collections.sort(byPosition)
  return filled
}

const byPosition = (one: CuratedCollection, other: CuratedCollection) =>
  (one.position ?? Infinity) - (other.position ?? Infinity) || one.name.localeCompare(other.name)

const keywordEmoji = [
  ['fall', '🍂'],
  ['spring', '🌼'],
  ['summer', '☀️'],
  ['winter', '🎄'],
  ['classics', '🖼️'],
  ['reframed', '🖼️'],
] as const

export function curatedEmojiOf({ emoji, name }: CuratedCollection): string {
  const lower = (name ?? '').toLowerCase()
  return emoji || keywordEmoji.find(([word]) => lower.includes(word))?.[1] || '🎨'
}

const countFields = [
  'imageCount',
  'imagesCount',
  'images_count',
  'photoCount',
  'photosCount',
  'photos_count',
  'totalImages',
  'total_images',
  'totalPhotos',
  'total_photos',
  'count',
]

/**
 * Returns the number of pictures in a collection. Records have it in different fields, or only a list of the pictures.
 * Null if a record has neither.
 */
export function curatedImageCount(record: object): number | null {
  const fields = record as Record<string, unknown>
  const count = countFields.map((name) => fields[name]).find(Number.isFinite)
  if (count !== undefined) return count as number
  const list = [fields.images, fields.results].find(Array.isArray)
  return list ? list.length : null
}
