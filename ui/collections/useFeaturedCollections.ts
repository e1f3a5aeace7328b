import { useCallback, useEffect, useRef, useState } from 'react'
import type { Artwork } from '../../shared/artwork'
import { unwrapList } from '../window/clients/answers'
import { featuredCollectionsApi } from '../window/clients/featuredCollectionsApi'
import { useStoreState } from '../window/store/appStore'
import { toUserMessage } from '../window/toUserMessage'
import type { FeaturedCollection } from './featuredCollections'

const everyType = '__all__'

/** The last list of each type. It outlives the screens, so that the next visit shows it at once. */
export const featuredCollectionsCache = new Map<string, FeaturedCollection[]>()

interface Held {
  collections: FeaturedCollection[]
  selectedCollection: FeaturedCollection | null
  collectionImages: Artwork[]
  loading: boolean
  loadingImages: boolean
  error: string | null
  /** Null for all types. */
  filterType: string | null
}

/** The collections that the account server offers to everybody, and the pictures of the one that is open. */
export function useFeaturedCollections() {
  const collectionThumbnails = useStoreState((state) => state.userCollections.collectionThumbnails)
  const [held, setHeld] = useState<Held>(() => {
    const collections = featuredCollectionsCache.get(everyType)
    return {
      collections: collections ?? [],
      selectedCollection: null,
      collectionImages: [],
      loading: !collections,
      loadingImages: false,
      error: null,
      filterType: null,
    }
  })
  const show = useCallback((news: Partial<Held>) => setHeld((before) => ({ ...before, ...news })), [])
  // Answers come in any order, and only the newest request may fill the screen.
  const newest = useRef({ list: 0, collection: 0, images: 0, imagesOf: '' })

  const fetchCollections = useCallback(
    async (type: string | null = null, { force = false } = {}): Promise<FeaturedCollection[]> => {
      const turn = ++newest.current.list
      const key = type ?? everyType
      const cached = featuredCollectionsCache.get(key)
      if (cached && !force) {
        show({ collections: cached, loading: false, error: null })
        return cached
      }
      show({ loading: true, error: null })
      try {
        const body = await featuredCollectionsApi.getFeaturedCollections(type)
        const collections = unwrapList<FeaturedCollection>(body, ['collections', 'results'])
        featuredCollectionsCache.set(key, collections)
        if (turn === newest.current.list) show({ collections, loading: false })
        return collections
      } catch (error) {
        console.error('Error fetching collections:', error)
        if (turn === newest.current.list) {
          show({ loading: false, error: toUserMessage(error, 'Failed to fetch collections') })
        }
        return []
      }
    },
    [show],
  )

  const fetchCollection = useCallback(
    async (id: string): Promise<FeaturedCollection | null> => {
      const turn = ++newest.current.collection
      show({ loading: true, error: null })
      try {
        const selectedCollection = (await featuredCollectionsApi.getCollection(id)) as FeaturedCollection
        if (turn === newest.current.collection) show({ selectedCollection, loading: false })
        return selectedCollection
      } catch (error) {
        console.error('Error fetching collection:', error)
        if (turn === newest.current.collection) {
          show({ loading: false, error: toUserMessage(error, 'Failed to fetch collection') })
        }
        return null
      }
    },
    [show],
  )

  /** The pictures of another collection leave the screen at once. */
  const fetchCollectionImages = useCallback(
    async (id: string): Promise<Artwork[]> => {
      const turn = ++newest.current.images
      const isAnother = newest.current.imagesOf !== id
      newest.current.imagesOf = id
      show({ loadingImages: true, error: null, ...(isAnother && { collectionImages: [] }) })
      try {
        const body = await featuredCollectionsApi.getCollectionImages(id)
        const collectionImages = unwrapList<Artwork>(body, ['images', 'results'])
        if (turn === newest.current.images) show({ collectionImages, loadingImages: false })
        return collectionImages
      } catch (error) {
        console.error('Error fetching collection images:', error)
        if (turn === newest.current.images) {
          show({ loadingImages: false, error: toUserMessage(error, 'Failed to fetch collection images') })
        }
        return []
      }
    },
    [show],
  )

  const clearSelectedCollection = useCallback(() => {
    newest.current.collection++
    newest.current.images++
    newest.current.imagesOf = ''
    show({ selectedCollection: null, collectionImages: [], loadingImages: false })
  }, [show])

  const changeFilterType = useCallback(
    (filterType: string | null) => {
      show({ filterType })
      return fetchCollections(filterType)
    },
    [show, fetchCollections],
  )

  useEffect(() => void fetchCollections(), [fetchCollections])

  const refresh = () => fetchCollections(held.filterType, { force: true })
  return {
    ...held,
    collectionThumbnails,
    fetchCollections,
    fetchCollection,
    fetchCollectionImages,
    changeFilterType,
    refresh,
    clearSelectedCollection,
  }
}
