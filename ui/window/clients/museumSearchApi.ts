import { apiClient } from '../account/apiClient'
import { withErrorLogged } from '../account/withErrorLogged'
import type { ArtPage } from './artPage'

export class MuseumSearchApi {
  constructor(
    private readonly museum: 'met' | 'artic' | 'cleveland' | 'smithsonian',
    private readonly name: string,
  ) {}

  search(query: string, startRow = 0, signal?: AbortSignal): Promise<ArtPage> {
    const fields = { q: query, start_row: startRow, limit: museumPageSize }
    const ask = async () => (await apiClient.get<ArtPage>(`/api/${this.museum}/search`, fields, signal)).body
    return withErrorLogged(`${this.name} search error:`, ask, signal)
  }
}

export const museumPageSize = 20

export const metSearchApi = new MuseumSearchApi('met', 'Met')
export const articSearchApi = new MuseumSearchApi('artic', 'ARTIC')
export const clevelandSearchApi = new MuseumSearchApi('cleveland', 'Cleveland')
export const smithsonianSearchApi = new MuseumSearchApi('smithsonian', 'Smithsonian')
