import { useCallback, useEffect, useRef, useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import { findListInAnswerOrEmpty } from '../../../shared/serverAnswers'
import { featuredCollectionsApi } from '../../window/clients/featuredCollectionsApi'
import { isListOutdated } from '../../window/isListOutdated'
import { toUserMessage } from '../../window/toUserMessage'
import type { CuratedCollection } from './curatedCollections'

/**
 * The curated collections that were loaded last. They are kept when the user leaves the screen, so that the next visit
 * shows them at once.
 */
let lastCollections: CuratedCollection[] | null = null
let loadedAt: number | null = null

interface Held {
  collections: CuratedCollection[]
  collectionImages: Artwork[]
  loading: boolean
  loadingImages: boolean
  error: string | null
}

/** The collections that the account server offers to all users, and the pictures of the open collection. */
export function useCuratedCollections() {
  const [held, setHeld] = useState<Held>(() => ({
    collections: lastCollections ?? [],
    collectionImages: [],
    loading: !lastCollections,
    loadingImages: false,
    error: null,
  }))
  const show = useCallback((news: Partial<Held>) => setHeld((before) => ({ ...before, ...news })), [])
  // Counts the requests, because answers can arrive in any order, and only the answer to the latest request is used.
  // `imagesOf` is the id of the collection whose pictures were requested last.
  const newest = useRef({ list: 0, images: 0, imagesOf: '' })

  const refresh = useCallback(async (): Promise<void> => {
    const turn = ++newest.current.list
    show({ loading: true, error: null })
    try {
      const body = await featuredCollectionsApi.getFeaturedCollections()
      if (turn !== newest.current.list) return
      lastCollections = findListInAnswerOrEmpty<CuratedCollection>(body, ['collections', 'results'])
      loadedAt = Date.now()
      show({ collections: lastCollections, loading: false })
    } catch (error) {
      console.error('Error fetching collections:', error)
      if (turn === newest.current.list) {
        show({ loading: false, error: toUserMessage(error, 'Failed to fetch collections') })
      }
    }
  }, [show])

  /** Loads the pictures of a collection. The pictures of the previously open collection are removed at once. */
  const fetchCollectionImages = useCallback(
    async (id: string): Promise<void> => {
      const turn = ++newest.current.images
      const isAnother = newest.current.imagesOf !== id
      newest.current.imagesOf = id
      show({ loadingImages: true, error: null, ...(isAnother && { collectionImages: [] }) })
      try {
        const body = await featuredCollectionsApi.getCollectionImages(id)
        const collectionImages = findListInAnswerOrEmpty<ArtworkRecord>(body, ['images', 'results']).map(
          artworkFromRecord,
        )
        if (turn === newest.current.images) show({ collectionImages, loadingImages: false })
      } catch (error) {
        console.error('Error fetching collection images:', error)
        if (turn === newest.current.images) {
          show({ loadingImages: false, error: toUserMessage(error, 'Failed to fetch collection images') })
        }
      }
    },
    [show],
  )

  useEffect(() => {
    if (isListOutdated(loadedAt)) void refresh()
  }, [refresh])

  return { ...held, fetchCollectionImages, refresh }
}
