import type { Artwork, ArtworkUrls } from '../../../shared/artwork'
import type { CollectionType, ConversionState } from '../../../shared/bridge/library'
import type { Publication } from '../userCollection'

/** The fields about a collection's publication. Servers send them in snake case or camel case. */
interface PublicationFields {
  is_public?: unknown
  isPublic?: unknown
  published_at?: string | number | null
  publishedAt?: string | number | null
  moderation_status?: string | null
  moderationStatus?: string | null
  source_collection_id?: string | null
  sourceCollectionId?: string | null
  community_url?: string | null
  communityUrl?: string | null
}

/** One of the user's collections as the account lists it. */
export interface AccountCollection extends PublicationFields {
  id: string
  name?: string | null
  emoji?: string | null
  description?: string | null
  color?: string | null
  user_id?: string | null
  created_at?: string | null
  updated_at?: string | null
  cover_image?: { image_source?: string | null; image_id?: string | number | null } | null
  type?: CollectionType | null
  conversionStatus?: ConversionState | null
}

/** A picture of a collection on the account. */
export interface AccountCollectionImage {
  id: string
  /**
   * The picture's id in its catalogue, such as a museum's. For an uploaded photo, the hash of its file; for a collage,
   * its variant key.
   */
  image_id?: string | number | null
  image_source?: string | null
  image_url?: string | null
  thumbnail_url?: string | null
  variant_key?: string | null
  image_metadata?:
    | (Pick<Artwork, 'title' | 'username' | 'profile_image' | 'quality' | 'recipe' | 'source'> & {
        artist_name?: string | null
        urls?: ArtworkUrls | null
      })
    | null
  remoteImageId?: string | null
  remoteImageSource?: string | null
}

/** Reads the data about a collection's publication from the account's record. Missing fields get default values. */
export function normalizePublication(collection: PublicationFields): Publication {
  const published = collection.published_at ?? collection.publishedAt
  const publishedAt = published == null ? NaN : new Date(published).getTime()
  return {
    isPublic: Boolean(collection.is_public ?? collection.isPublic),
    publishedAt: Number.isNaN(publishedAt) ? null : publishedAt,
    moderationStatus: collection.moderation_status || collection.moderationStatus || 'ok',
    sourceCollectionId: collection.source_collection_id || collection.sourceCollectionId || null,
    communityUrl: collection.community_url || collection.communityUrl || null,
  }
}
