import type { Museum } from '../../../shared/artwork/artSources'
import { apiClient } from '../account/apiClient'
import { withErrorLoggedAndRethrown } from '../account/withErrorLoggedAndRethrown'
import type { ArtPage } from './artPage'

export const museumPageSize = 20

export function searchMuseum(
  museum: Museum,
  query: string,
  startRow = 0,
  signal?: AbortSignal,
): Promise<ArtPage> {
  const fields = { q: query, start_row: startRow, limit: museumPageSize }
  const ask = async () => (await apiClient.get<ArtPage>(`/api/${museum}/search`, fields, signal)).body
  return withErrorLoggedAndRethrown(`${museum} search error:`, ask, signal)
}
