import { thunk } from 'easy-peasy'
import type { Artwork } from '../../../shared/artwork'
import { mapConcurrently } from '../../../shared/mapConcurrently'
import type { UserCollections } from './userCollections'
import { unwrapList } from '../../window/clients/answers'
import { featuredCollectionsApi } from '../../window/clients/featuredCollectionsApi'
import type { FeaturedCollection } from '../featuredCollections'

/** A few at a time: whatever the user asks for meanwhile must not wait behind them. */
export const prefetchCollectionThumbnails: UserCollections['prefetchCollectionThumbnails'] = thunk(
  async (actions) => {
    try {
      const body = await featuredCollectionsApi.getFeaturedCollections()
      await mapConcurrently(
        4,
        unwrapList<FeaturedCollection>(body, ['collections', 'results']),
        async (featured) => {
          const slug = String(featured.collection_id || featured.slug || featured.id || '')
          const thumbnailUrl = slug && (await firstThumbnail(slug))
          if (slug && thumbnailUrl) actions.setCollectionThumbnail({ slug, thumbnailUrl })
        },
      )
    } catch (error) {
      console.error('Error prefetching collection thumbnails:', error)
    }
  },
)

async function firstThumbnail(slug: string): Promise<string | null> {
  try {
    const body = await featuredCollectionsApi.getCollectionImages(slug)
    const [first] = unwrapList<Artwork>(body, ['images', 'results'])
    return first?.thumb_url || first?.urls?.thumb || first?.urls?.regular || null
  } catch {
    return null
  }
}
