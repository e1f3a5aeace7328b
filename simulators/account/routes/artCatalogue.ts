import { setTimeout } from 'node:timers/promises'
import { listedArtists, works, type Artist, type Work } from '../../art/works'
import { isMuseum, sourceNames, worksOfSource, type SourceName } from '../../art/sources'
import { hashText, Random } from '../../art/random'
import { worksWithDownloadCounts } from '../worksWithDownloadCounts'
import { artistPortraitUrl, toChartItem, toSearchResult } from '../catalogueEntries'
import { searchWorks } from '../searchWorks'
import { HttpError, type RouteCall, type Route, type Routes } from '../routing'
import type { JsonObject } from '../accountState'

const number = ({ request }: RouteCall, name: string, otherwise: number) =>
  Number(request.query.get(name) ?? otherwise) || otherwise

const hasOrientation = (work: Work, orientation: string | null) =>
  !orientation ||
  orientation ===
    (work.width > work.height ? 'landscape' : work.width < work.height ? 'portrait' : 'squarish')

function unsplashPage(call: RouteCall, found: Work[]) {
  const perPage = number(call, 'per_page', 20)
  const page = number(call, 'page', 1)
  const all = found.filter((work) => hasOrientation(work, call.request.query.get('orientation')))
  return {
    images: all.slice((page - 1) * perPage, page * perPage).map((work) => toSearchResult(work, call.origin)),
    total: all.length,
    total_pages: Math.ceil(all.length / perPage),
  }
}

const withSearchDelay =
  (route: Route): Route =>
  async (call) => {
    const [least, most] = call.behaviour.searchTakesMs
    if (most > 0) await setTimeout(least + Math.random() * (most - least))
    return route(call)
  }

const museumSearch = (source: SourceName) => (call: RouteCall) => {
  const from = number(call, 'start_row', 0)
  const found = searchWorks(source, call.request.query.get('q') ?? '')
  const images = found
    .slice(from, from + number(call, 'limit', 20))
    .map((work) => toSearchResult(work, call.origin))
  return { images, total: found.length }
}

const WIKIMEDIA_PAGE = 35

function chart(call: RouteCall): JsonObject[] {
  const { query } = call.request
  return worksWithDownloadCounts(query.get('range') ?? 'all', call.state.downloads)
    .filter(({ work }) => hasOrientation(work, query.get('orientation')))
    .slice(0, 60)
    .map(({ work, downloads, isNew }) => ({
      ...toChartItem(work, call.origin),
      download_count: downloads,
      is_new: isNew,
    }))
}

interface Featured {
  id: string
  name: string
  type: string
  emoji: string
  color: string
  words: string[]
}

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
    words: ['minimal'],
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
  { id: 'autumn', name: 'Autumn', type: 'season', emoji: '🍂', color: '#B5651D', words: ['autumn'] },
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

const worksOfFeatured = ({ words }: Featured) =>
  works.filter(({ tags }) => words.some((word) => tags.includes(word)))

function findFeaturedOrThrow(id = ''): Featured {
  const found = featured.find((one) => one.id === id)
  if (!found) throw new HttpError(404, 'Collection not found')
  return found
}

const toFeatured = (one: Featured, position: number, call: RouteCall): JsonObject => {
  const images = worksOfFeatured(one)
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

const toArtist = (artist: Artist, call: RouteCall): JsonObject => ({
  slug: artist.slug,
  name: artist.name,
  image_url: artistPortraitUrl(artist, call.origin, 600),
  metadata: { birth_year: artist.birthYear, death_year: artist.deathYear },
})

/**
 * Answers searches for art, and requests for charts, artists and featured collections. Users don't have to be signed
 * in.
 */
export const catalogueRoutes: Routes = {
  'GET /api/unsplash/search': withSearchDelay((call) =>
    unsplashPage(call, searchWorks('unsplash', call.request.query.get('query') ?? '')),
  ),
  'GET /api/unsplash/user/:name': (call) => unsplashPage(call, worksOfUserOrCollection(call.params.name)),
  'GET /api/unsplash/collection/:name': (call) =>
    unsplashPage(call, worksOfUserOrCollection(call.params.name)),
  'GET /api/unsplash/download': () => ({ success: true }),

  'GET /api/wikimedia/search': withSearchDelay((call) => {
    const from = number(call, 'start_row', 0)
    const found = searchWorks('wikimedia', call.request.query.get('query') ?? '')
    const next = from + WIKIMEDIA_PAGE
    return {
      images: found.slice(from, next).map((work) => toSearchResult(work, call.origin)),
      ...(next < found.length && { continueWikimedia: { gsroffset: next, continue: 'gsroffset||' } }),
    }
  }),

  ...Object.fromEntries(
    sourceNames
      .filter(isMuseum)
      .map((source) => [`GET /api/${source}/search`, withSearchDelay(museumSearch(source))]),
  ),

  'GET /api/downloads/popular': (call) => ({ images: chart(call) }),
  'GET /api/downloads/popular/chart': (call) => ({ images: chart(call) }),

  'GET /api/collections/featured': (call) => {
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

  'GET /api/artists': (call) => ({ artists: listedArtists.map((artist) => toArtist(artist, call)) }),
  'GET /api/artists/:slug': (call) => toArtist(findArtistOrThrow(call.params.slug), call),
  'GET /api/artists/:slug/images': (call) => {
    const artist = findArtistOrThrow(call.params.slug)
    return works.filter((work) => work.artist === artist).map((work) => toChartItem(work, call.origin))
  },
}

/**
 * The pictures of an Unsplash user or collection. Users and collections of Unsplash aren't simulated, so every name
 * gets all works of Unsplash, only in another order.
 */
function worksOfUserOrCollection(name = ''): Work[] {
  return new Random(name).shuffled(worksOfSource('unsplash'))
}

function findArtistOrThrow(slug = ''): Artist {
  const found = listedArtists.find((artist) => artist.slug === slug)
  if (!found) throw new HttpError(404, 'Artist not found')
  return found
}
