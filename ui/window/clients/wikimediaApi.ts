import { apiClient } from '../account/apiClient'
import { logged } from '../account/logged'
import type { ArtPage } from './answers'

export interface WikimediaPage extends ArtPage {
  /** Where the next page starts; missing on the last one. */
  continueWikimedia?: { gsroffset?: number | string | null } | null
}

export class WikimediaApi {
  search(query: string, startRow = 0): Promise<WikimediaPage> {
    return logged('Wikimedia search error:', async () => {
      return (await apiClient.get<WikimediaPage>('/api/wikimedia/search', { query, start_row: startRow }))
        .body
    })
  }
}

export const wikimediaApi = new WikimediaApi()
