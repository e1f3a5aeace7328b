import type { Artwork, Original } from '../../shared/artwork'
import type { CollectionType, ConversionState } from '../../shared/bridge/library'

type MissingFromAccount = 'deleted' | 'unknown'

/** One of the user's collections, with its pictures on the account and its files on this computer. */
export interface UserCollection extends Partial<Publication> {
  id: string
  name: string
  emoji: string
  description: string
  color: string
  /** The collection's rows: its pictures on the account. */
  remoteImages: Artwork[]
  /** The collection's files in the library, in display order. */
  localArtifacts: Artwork[]
  /** The asset ids of those files that can't be found at the moment. */
  missingFiles?: readonly string[]
  /** True if the library's folder can't be found at the moment. `localArtifacts` may then be incomplete. */
  isLibraryAway?: boolean
  type: CollectionType
  conversionStatus: ConversionState
  lastConversionError?: string | null
  lastConvertedAt?: string | null
  shareDisabled: boolean
  userId: string | null
  /** In milliseconds since 1970, like `updatedAt`. */
  createdAt: number
  updatedAt: number
  isSystemCollection: boolean
  isProtected: boolean
  isLocalOnly: boolean
  coverImage?: Original | null
  /** True if the account's rows couldn't be read. */
  imagesLoadFailed?: boolean
  /**
   * The rows that this window has deleted on the account since the last load. If a load began before such a deletion,
   * its answer still contains the row, which is then ignored.
   */
  deletedRowIds?: Artwork['id'][]
  /** True if the library has the collection, but the account's list doesn't. */
  serverRowMissing?: boolean
  missingFromAccount?: MissingFromAccount | null
}

/** The data about a collection's publication in the community. */
export interface Publication {
  isPublic: boolean
  /** When the collection was published, in milliseconds since 1970. */
  publishedAt: number | null
  moderationStatus: string
  /** The id of the community collection from which this collection was copied. */
  sourceCollectionId: string | null
  communityUrl: string | null
}

export type CollectionsById = ReadonlyMap<string, UserCollection>

export const collectionsById = (collections: readonly UserCollection[]): CollectionsById =>
  new Map(collections.map((collection) => [String(collection.id), collection]))
