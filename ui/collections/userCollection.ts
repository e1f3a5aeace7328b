import type { Artwork } from '../../shared/artwork'
import type { CollectionType, ConversionState } from '../../shared/bridge/library'

type MissingFromAccount = 'deleted' | 'unknown'

/** One of the user's collections: the account's rows and this computer's files in one record. */
export interface UserCollection extends Partial<Publication> {
  id: string
  name: string
  emoji: string
  description: string
  color: string
  /** The account's rows. `remoteImages` holds the same records. */
  images: Artwork[]
  remoteImages: Artwork[]
  /** The library's files, in display order. */
  localArtifacts: Artwork[]
  type: CollectionType
  conversionStatus: ConversionState
  lastConversionError?: string | null
  lastConvertedAt?: string | null
  shareDisabled: boolean
  userId: string | null
  /** Milliseconds. */
  createdAt: number
  updatedAt: number
  isSystemCollection: boolean
  isProtected: boolean
  isLocalOnly: boolean
  coverImage?: { image_source?: string | null; image_id?: string | number | null } | null
  /** The account's rows couldn't be read. */
  imagesLoadFailed?: boolean
  /** The library has it, the account's list hasn't. */
  serverRowMissing?: boolean
  missingFromAccount?: MissingFromAccount | null
}

/** What the community knows of a collection. */
export interface Publication {
  isPublic: boolean
  /** Milliseconds. */
  publishedAt: number | null
  moderationStatus: string
  /** The community collection that this one was saved from. */
  sourceCollectionId: string | null
  communityUrl: string | null
}

/** The pictures that the account has of a collection. */
export const rowsOf = ({ remoteImages, images }: Partial<UserCollection>): Artwork[] =>
  remoteImages ?? images ?? []
