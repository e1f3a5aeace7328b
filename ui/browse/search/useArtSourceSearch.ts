import { useState, useSyncExternalStore } from 'react'
import { artSources, searchedTogether, type ArtSource } from './artSources'
import { ArtSearch, type ArtSearchState } from './artSearch'

/** The search of one screen, which begins and ends with it. */
export function useArtSourceSearch() {
  const [search] = useState(() => new ArtSearch())
  const state = useSyncExternalStore(search.subscribe, search.read)
  return {
    source: state.source,
    search: state.query,
    ...standingOf(state),
    getImageState: (source: ArtSource) => state.sources[source].images,
    setSource: search.choose,
    fetchImages: search.search,
    resetAllImages: search.reset,
    endReached: search.next,
  }
}

/** What the screen says of a search while its sources answer, each in its own time. */
export function standingOf({ query, source, sources }: ArtSearchState) {
  const hasAnswered = (one: ArtSource) => sources[one].next !== artSources[one].first
  const { isAsking, hasFailed, isStale } = sources[source]
  const haveAllFailed = searchedTogether.every((one) => sources[one].hasFailed)
  return {
    /** The first source has answered, or none can. */
    searched: query !== '' && (searchedTogether.some(hasAnswered) || haveAllFailed),
    /** The chosen source is being asked, and not for the second time. */
    loading: isAsking && !hasFailed,
    /** What is shown was found by the search before this one. */
    isStale,
    /** Somebody may still find something. */
    isOpen: searchedTogether.some((one) => sources[one].isAsking && !sources[one].hasFailed),
    hasFailed,
    haveAllFailed,
    /** The sources that have found something. */
    found: searchedTogether.filter((one) => sources[one].images.length > 0),
  }
}
