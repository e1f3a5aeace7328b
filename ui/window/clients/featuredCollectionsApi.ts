import { apiClient } from '../account/apiClient'
import { apiPath } from '../account/apiPath'
import { withErrorLoggedAndRethrown } from '../account/withErrorLoggedAndRethrown'

/**
 * Requests for featured collections. `getCollection` resolves to one collection. The other functions resolve to a list,
 * or to an object that contains the list as `collections`, `images` or `results`.
 */
class FeaturedCollectionsApi {
  getFeaturedCollections(): Promise<unknown> {
    return withErrorLoggedAndRethrown('getFeaturedCollections error:', async () => {
      return (await apiClient.get('/api/collections/featured')).body
    })
  }

  getCollection(id: string): Promise<unknown> {
    return withErrorLoggedAndRethrown('getCollection error:', async () => {
      return (await apiClient.get(apiPath`/api/collection/${id}`)).body
    })
  }

  getCollectionImages(id: string): Promise<unknown> {
    return withErrorLoggedAndRethrown('getCollectionImages error:', async () => {
      return (await apiClient.get(apiPath`/api/collections/${id}/images`)).body
    })
  }
}

export const featuredCollectionsApi = new FeaturedCollectionsApi()
