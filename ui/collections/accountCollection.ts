import type { Artwork, ArtworkUrls } from '../../shared/artwork'
import type { CollectionType, ConversionState } from '../../shared/bridge/library'
import type { PublicationFields } from './sharing/publishingRules'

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
    | (Pick<Artwork, 'username' | 'profile_image' | 'quality' | 'recipe' | 'source'> & {
        urls?: ArtworkUrls | null
      })
    | null
  remoteImageId?: string | null
  remoteImageSource?: string | null
}
