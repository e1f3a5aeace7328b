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
