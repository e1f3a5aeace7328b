/*
 * Offers a fixed set of collections that are defined by tags and not by lists of images. The works
 * are picked by tag for each request, so the count, the cover and the images of a collection come
 * from the same selection. A list request describes the collections, and a second request with the
 * id fetches the images.
 */
import { works } from '../../art/works'
import { hashText } from '../../art/random'
import { toChartItem, toSearchResult } from '../catalogueEntries'
import { HttpError, type RouteCall, type Routes } from '../routing'
import type { JsonObject } from '../accountState'

/**
 * `words` holds tags of works, of which one is enough. `type` is sent as it stands and compared
 * exactly, including upper and lower case.
 */
interface Featured {
  id: string
  name: string
  type: string
  emoji: string
  color: string
  words: string[]
}

/**
 * The order matters: the index of an entry is sent as its `position`.
 */
const featured: Featured[] = [
  {
    id: 'quiet-mornings',
    name: 'Quiet Mornings',
    type: 'Featured',
    emoji: '🌅',
    color: '#C98A5E',
    words: ['mist', 'calm'],
  },
  {
    id: 'the-long-gallery',
    name: 'The Long Gallery',
    type: 'Featured',
    emoji: '🖼️',
    color: '#4E637D',
    words: ['vase', 'boats'],
  },
  {
    id: 'colour-fields',
    name: 'Colour Fields',
    type: 'movement',
    emoji: '🟥',
    color: '#8C2F24',
    words: ['color'],
  },
  {
    id: 'bauhaus-and-after',
    name: 'Bauhaus and After',
    type: 'movement',
    emoji: '🔶',
    color: '#00798C',
    words: ['bauhaus'],
  },
  {
    id: 'by-the-coast',
    name: 'By the Coast',
    type: 'place',
    emoji: '⛵',
    color: '#2F6B80',
    words: ['coast'],
  },
  {
    id: 'high-country',
    name: 'High Country',
    type: 'place',
    emoji: '⛰️',
    color: '#3F6F63',
    words: ['mountains'],
  },
  { id: 'big-skies', name: 'Big Skies', type: 'nature', emoji: '☁️', color: '#6F8FB8', words: ['clouds'] },
  {
    id: 'in-the-woods',
    name: 'In the Woods',
    type: 'nature',
    emoji: '🌲',
    color: '#4C7A3F',
    words: ['forest'],
  },
  {
    id: 'slow-evenings',
    name: 'Slow Evenings',
    type: 'mood',
    emoji: '🌙',
    color: '#3A2F5B',
    words: ['moon', 'evening'],
  },
  {
    id: 'autumn',
    name: 'Autumn',
    type: 'season',
    emoji: '🍂',
    color: '#B5651D',
    words: ['autumn', 'evening'],
  },
  {
    id: 'first-flowers',
    name: 'First Flowers',
    type: 'Seasonal',
    emoji: '🌷',
    color: '#C94F5A',
    words: ['spring'],
  },
  {
    id: 'kitchen-tables',
    name: 'Kitchen Tables',
    type: 'Museums',
    emoji: '🏛️',
    color: '#8B7355',
    words: ['kitchen'],
  },
]

/**
 * A work needs only one of the words, and appears once even if it has several. Tags are compared
 * as a whole, so “moon” doesn't match a tag “moonlight”. The order is that of `works`.
 */
const worksOfFeatured = ({ words }: Featured) =>
  works.filter(({ tags }) => words.some((word) => tags.includes(word)))

function findFeaturedOrThrow(id = ''): Featured {
  const found = featured.find((one) => one.id === id)
  if (!found) throw new HttpError(404, 'Collection not found')
  return found
}

/**
 * The id from the table also serves as `collection_id` and `slug`, so all three lead to the same
 * entry.
 */
const toFeatured = (one: Featured, position: number, call: RouteCall): JsonObject => {
  const images = worksOfFeatured(one)
  // Taking the remainder turns the hash of the id into an index: a hash of 17 with 5 images gives
  // index 2. The cover thus stays the same as long as the selection does. Without images the
  // remainder is NaN, `cover` is undefined and no thumbnail is set.
  const cover = images[hashText(one.id) % images.length]
  const { id, name, type, emoji, color } = one
  const thumb = cover && toChartItem(cover, call.origin).thumb_url
  return {
    id,
    collection_id: id,
    slug: id,
    name,
    type,
    emoji,
    color,
    position,
    images_count: images.length,
    cover_image: { thumb_url: thumb },
  }
}

/** Answers requests for the collections that the makers of Orvella have put together. */
export const featuredCollectionRoutes: Routes = {
  'GET /api/collections/featured': (call) => {
    // The filter runs after positions are given, so they refer to the full list: asking for
    // “place” returns positions 4 and 5, not 0 and 1. Without a type, all collections are sent.
    const type = call.request.query.get('type')
    return {
      collections: featured
        .map((one, position) => toFeatured(one, position, call))
        .filter((one) => !type || one.type === type),
    }
  },
  'GET /api/collection/:id': (call) => toFeatured(findFeaturedOrThrow(call.params.id), 0, call),
  'GET /api/collections/:id/images': (call) => ({
    images: worksOfFeatured(findFeaturedOrThrow(call.params.id)).map((work) =>
      toSearchResult(work, call.origin),
    ),
  }),
}
