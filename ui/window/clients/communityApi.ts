import type { Artwork, ArtworkUrls } from '../../../shared/artwork'
import { apiClient } from '../account/apiClient'
import { apiPath } from '../account/apiPath'

type Id = string | number

/** A published collection in the form in which the account server lists it. */
export interface CommunityRow {
  id?: Id | null
  name?: string | null
  emoji?: string | null
  description?: string | null
  color?: string | null
  author_display_name?: string | null
  owner_display_name?: string | null
  is_staff_pick?: unknown
  save_count?: unknown
  view_count?: unknown
  image_count?: unknown
  cover_thumbs?: unknown
  community_url?: string | null
}

export interface CommunityImageRow {
  id?: Id | null
  image_id?: Id | null
  image_source?: string | null
  source?: string | null
  image_url?: string | null
  thumbnail_url?: string | null
  variant_key?: string | null
  image_metadata?: (Pick<Artwork, 'username' | 'recipe'> & { urls?: ArtworkUrls | null }) | null
}

export interface CommunityAnswer {
  collection?: CommunityRow | null
  images?: CommunityImageRow[] | null
  stats?: { view_count?: unknown; save_count?: unknown } | null
  viewer?: { is_owner?: unknown; has_saved?: unknown; has_reported?: unknown } | null
  community_url?: string | null
}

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
