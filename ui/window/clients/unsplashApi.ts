import type { Orientation } from '../../../shared/bridge/pictures'
import { apiClient } from '../account/apiClient'
import { apiPath } from '../account/apiPath'
import { withErrorLoggedAndRethrown } from '../account/withErrorLoggedAndRethrown'
import type { ArtPage } from './artPage'

export interface Photographer {
  name?: string | null
  username?: string | null
  location?: string | null
  portfolio_url?: string | null
  links?: { html?: string | null } | null
  profile_image?: { small?: string | null; medium?: string | null; large?: string | null } | null
}

class UnsplashApi {
  search(
    query: string,
    page = 1,
    orientation: Orientation | null = null,
    signal?: AbortSignal,
  ): Promise<ArtPage> {
    const fields = { query, page, per_page: 20, content_filter: 'high', orientation }
    const ask = async () => (await apiClient.get<ArtPage>('/api/unsplash/search', fields, signal)).body
    return withErrorLoggedAndRethrown('Unsplash search error:', ask, signal)
  }

  getPhotographer(username: string): Promise<Photographer> {
    return withErrorLoggedAndRethrown('Unsplash searchUser error:', async () => {
      return (await apiClient.get<Photographer>(apiPath`/api/unsplash/user/${username}`)).body
    })
  }

  getCollectionPhotos(id: string, page: number): Promise<ArtPage> {
    return withErrorLoggedAndRethrown('Unsplash searchCollection error:', async () => {
      return (await apiClient.get<ArtPage>(apiPath`/api/unsplash/collection/${id}`, { page })).body
    })
  }

  /** Tells Unsplash that a photo was downloaded, because Unsplash counts downloads. A failure is only logged. */
  async reportDownload(downloadLocation: string): Promise<unknown> {
    try {
      return (await apiClient.get('/api/unsplash/download', { url: downloadLocation })).body
    } catch (error) {
      console.error('Unsplash download request error:', error)
      return null
    }
  }
}

export const unsplashApi = new UnsplashApi()
