import { apiClient } from '../account/apiClient'
import { apiPath } from '../account/apiPath'
import { logged } from '../account/logged'

/** The answers are lists, or contain one under `collections`, `images` or `results`. */
class FeaturedCollectionsApi {
  getFeaturedCollections(): Promise<unknown> {
    return logged('getFeaturedCollections error:', async () => {
      return (await apiClient.get('/api/collections/featured')).body
    })
  }

  getCollection(id: string): Promise<unknown> {
    return logged('getCollection error:', async () => {
      return (await apiClient.get(apiPath`/api/collection/${id}`)).body
    })
  }

  getCollectionImages(id: string): Promise<unknown> {
    return logged('getCollectionImages error:', async () => {
      return (await apiClient.get(apiPath`/api/collections/${id}/images`)).body
    })
  }
}

export const featuredCollectionsApi = new FeaturedCollectionsApi()
