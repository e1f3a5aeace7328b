import { apiClient } from '../account/apiClient'
import { withErrorLoggedAndRethrown } from '../account/withErrorLoggedAndRethrown'
import type { ArtPage } from './artPage'

interface WikimediaPage extends ArtPage {
  /** Where the next page of results starts. Missing on the last page. */
  continueWikimedia?: { gsroffset?: number | string | null } | null
}

class WikimediaApi {
  search(query: string, startRow = 0, signal?: AbortSignal): Promise<WikimediaPage> {
    const fields = { query, start_row: startRow }
    const ask = async () => (await apiClient.get<WikimediaPage>('/api/wikimedia/search', fields, signal)).body
    return withErrorLoggedAndRethrown('Wikimedia search error:', ask, signal)
  }
}

export const wikimediaApi = new WikimediaApi()
