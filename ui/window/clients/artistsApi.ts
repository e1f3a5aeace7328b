import { apiClient } from '../account/apiClient'
import { apiPath } from '../account/apiPath'
import { withErrorLoggedAndRethrown } from '../account/withErrorLoggedAndRethrown'

class ArtistsApi {
  /** Resolves to a list of artists, or to an object that contains this list as `artists`. */
  getArtists(): Promise<unknown> {
    return withErrorLoggedAndRethrown(
      'getArtists error:',
      async () => (await apiClient.get('/api/artists')).body,
    )
  }

  getArtist(slug: string): Promise<unknown> {
    return withErrorLoggedAndRethrown(
      'getArtist error:',
      async () => (await apiClient.get(apiPath`/api/artists/${slug}`)).body,
    )
  }

  getArtistImages(slug: string): Promise<unknown> {
    return withErrorLoggedAndRethrown('getArtistImages error:', async () => {
      return (await apiClient.get(apiPath`/api/artists/${slug}/images`)).body
    })
  }
}

export const artistsApi = new ArtistsApi()
