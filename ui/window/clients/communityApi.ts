import { apiClient } from '../account/apiClient'
import { apiPath } from '../account/apiPath'
import type { CommunityAnswer, CommunityRow } from '../../browse/community/communityRecords'

interface CommunityQuery {
  sort?: string
  limit?: number
  offset?: number
  q?: string | null
}

interface CommunityPage {
  collections?: CommunityRow[] | null
  pagination?: { total?: unknown; hasMore?: unknown } | null
}

class CommunityApi {
  async getCommunityCollections({ sort = 'home', limit = 20, offset = 0, q }: CommunityQuery = {}) {
    return (await apiClient.get<CommunityPage>('/api/community', { sort, limit, offset, q: q || null })).body
  }

  async getCommunityCollection(id: string): Promise<CommunityAnswer> {
    return (await apiClient.get<CommunityAnswer>(apiPath`/api/community/${id}`)).body
  }

  /** Counts a view. Errors are ignored. */
  async recordCommunityView(id: string): Promise<void> {
    try {
      await apiClient.post(apiPath`/api/community/${id}/view`)
    } catch {
      return
    }
  }
}

export const communityApi = new CommunityApi()
