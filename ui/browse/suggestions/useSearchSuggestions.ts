import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useStoreState } from '../../appStore'
import { findListInAnswerOrEmpty } from '../../../shared/serverAnswers'
import { artistsApi } from '../../window/clients/artistsApi'
import { featuredCollectionsApi } from '../../window/clients/featuredCollectionsApi'
import type { CuratedCollection } from '../curated/curatedCollections'
import { filterPickableCollections } from '../../collections/pickableCollections'
import type { Artist } from '../artists/artist'
import {
  catalogueSuggestionGroups,
  userCollectionsAsSuggestions,
  bestSuggestions,
  toCandidatesSortedByName,
} from './suggestions'

/** Suggests collections, museums and artists whose names match the text. */
export function useSearchSuggestions(text: string) {
  const collections = useStoreState((state) => state.userCollections.collections)
  const [featured, setFeatured] = useState<CuratedCollection[]>([])
  const [artists, setArtists] = useState<Artist[]>([])
  const isAsked = useRef(false)

  /** Loads featured collections and artists, unless an earlier call has loaded them or is still loading them. */
  const load = useCallback(async () => {
    if (isAsked.current) return
    isAsked.current = true
    const answers = await Promise.allSettled([
      featuredCollectionsApi
        .getFeaturedCollections()
        .then((body) => setFeatured(findListInAnswerOrEmpty<CuratedCollection>(body, ['collections']))),
      artistsApi.getArtists().then((body) => setArtists(findListInAnswerOrEmpty<Artist>(body, ['artists']))),
    ])
    isAsked.current = answers.every(({ status }) => status === 'fulfilled')
  }, [])

  const hasText = text.trim() !== ''
  useEffect(() => {
    if (hasText) void load()
  }, [hasText, load])

  const own = useMemo(
    () => toCandidatesSortedByName(userCollectionsAsSuggestions(filterPickableCollections(collections))),
    [collections],
  )
  const others = useMemo(
    () => catalogueSuggestionGroups(featured, artists).map(toCandidatesSortedByName),
    [featured, artists],
  )
  const items = useMemo(() => bestSuggestions([own, ...others], text), [own, others, text])
  return { items, load }
}
