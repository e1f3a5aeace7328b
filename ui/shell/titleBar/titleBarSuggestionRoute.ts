import { artistRoute } from '../../browse/artists/artist'
import type { Suggestion } from '../../browse/suggestions/suggestions'

/** The path of the screen that a chosen suggestion opens, and the router state that tells this screen what to show. */
export function titleBarSuggestionRoute(item: Suggestion): [path: string, state: Record<string, unknown>] {
  switch (item.type) {
    case 'user':
      return ['/collections', { viewUserCollection: item.id }]
    case 'curated':
      return ['/collections', { selectedCollection: item.collection }]
    case 'museum':
      return ['/collections', { openMuseum: item.username }]
    case 'artist':
      return [artistRoute(item.artist.slug), { artist: item.artist }]
    default:
      return ['/search', { query: item.name }]
  }
}
