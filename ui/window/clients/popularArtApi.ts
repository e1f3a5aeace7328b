import type { Orientation } from '../../../shared/bridge/pictures'
import { apiClient } from '../account/apiClient'
import { withErrorLoggedAndRethrown } from '../account/withErrorLoggedAndRethrown'

/** Requests for popular art. Each answer is a list, or an object that contains the list as `images` or `results`. */
class PopularArtApi {
  getPopularArt(): Promise<unknown> {
    return withErrorLoggedAndRethrown(
      'getPopularArt error:',
      async () => (await apiClient.get('/api/downloads/popular')).body,
    )
  }

  getChart({
    range = 'all',
    orientation = null,
  }: { range?: string; orientation?: Orientation | null } = {}): Promise<unknown> {
    return withErrorLoggedAndRethrown('getChart error:', async () => {
      return (await apiClient.get('/api/downloads/popular/chart', { range, orientation })).body
    })
  }
}

export const popularArtApi = new PopularArtApi()
