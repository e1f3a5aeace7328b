import { useState, useSyncExternalStore } from 'react'
import { sourceSearches, searchedTogether } from './sourceSearches'
import type { ArtSource } from '../../../shared/artwork/artSources'
import { useStateKeptInHistory } from '../../window/history/useStateKeptInHistory'
import { ArtSearch, type ArtSearchState } from './artSearch'

/**
 * Searches one or several art sources for one screen. The search stops when the screen closes. `search` is the text of
 * the current search, `fetchImages` starts a new one, and `endReached` loads the next page of `source`. `getImageState`
 * returns the pictures that a source has found.
 */
export function useArtSourceSearch() {
  const [artSearch] = useState(() => new ArtSearch())
  const state = useSyncExternalStore(artSearch.subscribe, artSearch.read)
  const [source, setSource] = useStateKeptInHistory<ArtSource>('art source', () => 'wikimedia')
  return {
    source,
    search: state.query,
    ...searchProgress(state, source),
    getImageState: (source: ArtSource) => state.sources[source].images,
    setSource,
    fetchImages: artSearch.search,
    resetAllImages: artSearch.reset,
    endReached: () => artSearch.loadNextPage(source),
  }
}

/**
 * Returns what the screen needs to know about a search: which sources have found pictures, and whether to show a
 * spinner or an error. Some sources answer earlier than others.
 */
export function searchProgress({ query, sources }: ArtSearchState, shownSource: ArtSource) {
  const hasAnswered = (one: ArtSource) => sources[one].next !== sourceSearches[one].first
  const hasPictures = (one: ArtSource) => sources[one].images.length > 0
  const { isAsking, hasFailed, isStale } = sources[shownSource]
  const haveAllFailed = searchedTogether.every((one) => sources[one].hasFailed)
  return {
    /** True if at least one source has answered, or if all have failed. */
    searched: query !== '' && (searchedTogether.some(hasAnswered) || haveAllFailed),
    /** True while `shownSource` is being searched, except during a retry. */
    loading: isAsking && !hasFailed,
    /** True while the shown pictures are still those of the previous search. */
    isStale,
    /** True while any source is being searched, except during its retries. */
    isAnyLoading: searchedTogether.some((one) => sources[one].isAsking && !sources[one].hasFailed),
    hasFailed,
    haveAllFailed,
    /** The sources that have found pictures. */
    found: searchedTogether.filter(hasPictures),
    /**
     * The sources to choose from. Includes those that haven't answered yet, so that a late answer doesn't move the tabs
     * just before the user clicks one.
     */
    listed: searchedTogether.filter(
      (one) => hasPictures(one) || (sources[one].isAsking && !sources[one].hasFailed),
    ),
  }
}
