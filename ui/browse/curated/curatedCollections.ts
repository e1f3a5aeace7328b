/** A collection that the account server offers to all users, as the server sends it. */
export interface CuratedCollection {
  id?: string | number | null
  collection_id?: string | number | null
  slug?: string | null
  name: string
  type?: string | null
  emoji?: string | null
  color?: string | null
  position?: number | null
  cover_image?: { thumb_url?: string | null } | null
}

const typeLabels: Record<string, string> = {
  movement: 'Movement',
  place: 'Place',
  nature: 'Nature & Sky',
  mood: 'Mood',
  season: 'Seasonal',
  Seasonal: 'Seasonal',
}

/** The label for a collection's type. "Featured" if the type is missing or unknown. */
export const curatedTypeLabel = ({ type }: Pick<CuratedCollection, 'type'>): string =>
  (type && Object.hasOwn(typeLabels, type) && typeLabels[type]) || 'Featured'

/** The id under which the server has the collection's pictures. */
export const curatedIdOf = ({ collection_id, slug, id }: CuratedCollection): string =>
  String(collection_id ?? slug ?? id)

const keywordEmoji = [
  ['fall', '🍂'],
  ['spring', '🌼'],
  ['summer', '☀️'],
  ['winter', '🎄'],
  ['classics', '🖼️'],
  ['reframed', '🖼️'],
] as const

/** The collection's emoji. If it has none, one that suits its name. */
export function curatedEmojiOf({ emoji, name }: CuratedCollection): string {
  const lower = (name ?? '').toLowerCase()
  return emoji || keywordEmoji.find(([word]) => lower.includes(word))?.[1] || '🎨'
}
