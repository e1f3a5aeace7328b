/*
 * Answers requests for art by taking works from a search or a list, cutting out one page and
 * turning each work into JSON with `toSearchResult` or `toChartItem`. Search handlers are wrapped
 * in `withSearchDelay`, which waits before the actual search runs. The chart also reads the
 * account state, for its download counts. The functions declared at the end are hoisted, so the
 * route table can refer to them before their declaration.
 */
import { setTimeout } from 'node:timers/promises'
import { listedArtists, works, type Artist, type Work } from '../../art/works'
import { isMuseum, sourceNames, originalWorksOfSource, type SourceName } from '../../art/sources'
import { Random } from '../../art/random'
import { worksWithDownloadCounts } from '../worksWithDownloadCounts'
import { artistPortraitUrl, toChartItem, toSearchResult } from '../catalogueEntries'
import { searchWorks } from '../searchWorks'
import { HttpError, numberInQuery, type RouteCall, type Route, type Routes } from '../routing'
import type { JsonObject } from '../accountState'

/**
 * A missing or empty orientation lets the work pass. Only exactly equal sides count as squarish,
 * so 1000 × 1001 is portrait. A word other than the three matches no work.
 */
const hasOrientation = (work: Work, orientation: string | null) =>
  !orientation ||
  orientation ===
    (work.width > work.height ? 'landscape' : work.width < work.height ? 'portrait' : 'squarish')

/**
 * Shared by the search and the collection route, which differ only in the works they pass in.
 * Pages count from 1: with 45 works and `per_page` 20, page 2 takes indexes 20 to 39 and
 * `total_pages` is 3.
 */
function unsplashPage(call: RouteCall, found: Work[]) {
  const perPage = numberInQuery(call, 'per_page', 20)
  const page = numberInQuery(call, 'page', 1)
  // The filter has to run before the slice. Otherwise pages would have gaps, and the totals would
  // count works that the orientation excludes.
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
    // Read anew for each request, so a changed setting applies from the next search on.
    const [least, most] = call.behaviour.searchTakesMs
    // This is the `setTimeout` from `node:timers/promises`, which returns a promise; the global
    // one would let the search go on at once. With [200, 500] the wait lies between 200 and 500
    // ms. If `most` is 0, no timer is started.
    if (most > 0) await setTimeout(least + Math.random() * (most - least))
    return route(call)
  }

/**
 * Makes the search handler for one museum. The route table calls it once for each source that
 * `isMuseum` accepts, so these paths follow from `sourceNames`.
 */
const museumSearch = (source: SourceName) => (call: RouteCall) => {
  // Museums page by row and not by page number: `start_row` 40 with `limit` 20 gives indexes 40 to
  // 59. A start beyond the end gives no images, but `total` still tells how many were found.
  const from = numberInQuery(call, 'start_row', 0)
  const found = searchWorks(source, call.request.query.get('q') ?? '')
  const images = found
    .slice(from, from + numberInQuery(call, 'limit', 20))
    .map((work) => toSearchResult(work, call.origin))
  return { images, total: found.length }
}

/**
 * The caller can't choose the page size of a Wikimedia search; it only sends where to start.
 */
const WIKIMEDIA_PAGE = 35

/**
 * Keeps the order that `worksWithDownloadCounts` gives. The orientation is checked before the cut
 * to 60, so a filtered chart is still full if enough works fit.
 */
function popularPictures(call: RouteCall): JsonObject[] {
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

const toArtist = (artist: Artist, call: RouteCall): JsonObject => ({
  slug: artist.slug,
  name: artist.name,
  image_url: artistPortraitUrl(artist, call.origin, 600),
  metadata: { birth_year: artist.birthYear, death_year: artist.deathYear },
})

/** Answers searches for art, and requests for charts and artists. Users don't have to be signed in. */
export const catalogueRoutes: Routes = {
  'GET /api/unsplash/search': withSearchDelay((call) =>
    unsplashPage(call, searchWorks('unsplash', call.request.query.get('query') ?? '')),
  ),
  'GET /api/unsplash/user/:name': ({ params, origin }) => unsplashProfileOf(params.name, origin),
  'GET /api/unsplash/collection/:name': (call) =>
    unsplashPage(call, worksOfUserOrCollection(call.params.name)),
  'GET /api/unsplash/download': () => ({ success: true }),

  'GET /api/wikimedia/search': withSearchDelay((call) => {
    const from = numberInQuery(call, 'start_row', 0)
    const found = searchWorks('wikimedia', call.request.query.get('query') ?? '')
    // Where the next page starts. With 80 works found, a start of 35 sends indexes 35 to 69 and a
    // continuation at 70. A start of 70 sends the last ten, and since 105 is not below 80,
    // `continueWikimedia` is left out: spreading `false` adds no field.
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

  'GET /api/downloads/popular': (call) => ({ images: popularPictures(call) }),
  'GET /api/downloads/popular/chart': (call) => ({ images: popularPictures(call) }),

  'GET /api/artists': (call) => ({ artists: listedArtists.map((artist) => toArtist(artist, call)) }),
  'GET /api/artists/:slug': (call) => toArtist(findArtistOrThrow(call.params.slug), call),
  'GET /api/artists/:slug/images': (call) => {
    // Works are matched by comparing artist objects and not slugs, so a work has to refer to the
    // very object that is in `listedArtists`.
    const artist = findArtistOrThrow(call.params.slug)
    return works.filter((work) => work.artist === artist).map((work) => toChartItem(work, call.origin))
  },
}

/**
 * The profile of an Unsplash user. The application opens only the profiles of museums. It knows their names, so the
 * profile has none.
 */
function unsplashProfileOf(username = '', origin: string): JsonObject {
  // The portrait shows the artist of the first work listed for this name. The `!` relies on there
  // being at least one Unsplash work; with an empty list, the destructuring would throw.
  const { artist } = worksOfUserOrCollection(username)[0]!
  return {
    username,
    location: 'Harbour Street 12',
    portfolio_url: 'https://museum.example/collection/',
    links: { html: `${origin}/@${username}` },
    profile_image: { large: artistPortraitUrl(artist, origin, 128) },
  }
}

/**
 * The pictures of an Unsplash user or collection. Users and collections of Unsplash aren't simulated, so every name
 * gets all works of Unsplash, only in another order.
 */
function worksOfUserOrCollection(name = ''): Work[] {
  return new Random(name).shuffled(originalWorksOfSource('unsplash'))
}

/**
 * An unknown slug ends the request with a 404, so callers can use the result without a check.
 */
function findArtistOrThrow(slug = ''): Artist {
  const found = listedArtists.find((artist) => artist.slug === slug)
  if (!found) throw new HttpError(404, 'Artist not found')
  return found
}
