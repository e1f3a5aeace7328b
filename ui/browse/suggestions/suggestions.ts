import { thumbnailSrc, toDisplayImageUrl } from '../../window/imageUrls'
import { curatedTypeLabel, type CuratedCollection } from '../curated/curatedCollections'
import { artistLifespan, type Artist } from '../artists/artist'
import { unsplashMuseums } from '../curated/museums'
import type { UserCollection } from '../../collections/userCollection'

/** One entry of the list below the search box, with the data that is needed to open it. */
export type Suggestion = {
  key: string
  name: string
  subtitle?: string
  image?: string | null
  /** The emoji that is shown if the suggestion has no picture. */
  emoji?: string | null
  /** Collections have square pictures, people and museums round ones. */
  square?: boolean
} & (
  | { type: 'user'; id: string }
  | { type: 'curated'; collection: CuratedCollection }
  | { type: 'museum'; username: string }
  | { type: 'artist'; artist: Artist }
  | { type?: undefined }
)

interface Candidate {
  item: Suggestion
  folded: string
  words: string[]
}

const most = 8
const accents = /[\u0300-\u036f]/g

/** Returns the text in lower case and without accents, so that "ecole" finds "École". */
const foldForMatch = (text: string | null | undefined): string =>
  (text ?? '').normalize('NFD').replace(accents, '').toLowerCase()

const artworkCount = (count: number) => (count === 1 ? '1 artwork' : `${count} artworks`)

export function userCollectionsAsSuggestions(collections: readonly UserCollection[]): Suggestion[] {
  return collections.map(({ id, name, emoji, remoteImages, localArtifacts }) => ({
    type: 'user',
    key: `user:${id}`,
    id,
    name,
    subtitle:
      remoteImages.length > 0 ? `Your collection · ${artworkCount(remoteImages.length)}` : 'Your collection',
    image: thumbnailSrc(remoteImages[0] ?? localArtifacts[0] ?? {}),
    emoji,
    square: true,
  }))
}

/** Returns a group of suggestions each for curated collections, for museums on Unsplash, and for artists. */
export function catalogueSuggestionGroups(
  featured: readonly CuratedCollection[],
  artists: readonly Artist[],
) {
  return [
    featured.map((collection): Suggestion => ({
      type: 'curated',
      key: `curated:${collection.collection_id || collection.id}`,
      collection,
      name: collection.name,
      subtitle: curatedTypeLabel(collection),
      image: toDisplayImageUrl(collection.cover_image?.thumb_url),
      emoji: collection.emoji,
      square: true,
    })),
    unsplashMuseums.map(({ name, username, photo }): Suggestion => ({
      type: 'museum',
      key: `museum:${username}`,
      username,
      name,
      subtitle: 'Museum on Unsplash',
      image: photo,
    })),
    artists.map((artist): Suggestion => ({
      type: 'artist',
      key: `artist:${artist.slug}`,
      artist,
      name: artist.name,
      subtitle: ['Artist', artistLifespan(artist.metadata)].filter(Boolean).join(' · '),
      image: toDisplayImageUrl(artist.image_url),
    })),
  ]
}

/** Prepares and sorts the names once for each list, so that each key press only has to compare them. */
export function toCandidatesSortedByName(group: readonly Suggestion[]): Candidate[] {
  const { compare } = new Intl.Collator()
  return group
    .map((item) => {
      const folded = foldForMatch(item.name)
      return { item, folded, words: folded.split(/[^a-z0-9]+/) }
    })
    .sort((one, other) => compare(one.item.name, other.item.name))
}

/**
 * How well a name matches the text: 0 if the name begins with the text, 1 if another word in the name does, 2 if the
 * name contains the text elsewhere and the text has at least four characters. Otherwise -1.
 */
function suggestionMatchRank({ folded, words }: Omit<Candidate, 'item'>, text: string): 0 | 1 | 2 | -1 {
  if (folded.startsWith(text)) return 0
  if (words.some((word) => word.startsWith(text))) return 1
  return text.length >= 4 && folded.includes(text) ? 2 : -1
}

/**
 * Returns the best matches, sorted by rank. Within a rank, they keep the order of the groups, and of the names in each
 * group.
 */
export function bestSuggestions(groups: readonly Candidate[][], text: string): Suggestion[] {
  const query = foldForMatch(text.trim())
  if (!query) return []
  const ranks: Suggestion[][] = [[], [], []]
  for (const group of groups) {
    for (const candidate of group) ranks[suggestionMatchRank(candidate, query)]?.push(candidate.item)
  }
  return ranks.flat().slice(0, most)
}
