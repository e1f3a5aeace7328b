import type { Artwork } from '../../../shared/artwork'
import type { AccountCollection } from '../accountCollection'
import { userCollectionsApi } from '../clients/userCollectionsApi'
import { toCollectionImage } from '../collectionImages'
import { normalizePublication } from '../communityRecords'
import { defaultCollection } from '../libraryRecords'
import type { UserCollection } from '../userCollection'

/** So many collections are read at once: with all of them in the browser's queue, the last would time out there. */
export const collectionsAtOnce = 8

export interface AccountRows {
  images: Artwork[]
  /** Milliseconds: when reading them began. Null when one may be missing. */
  readAt: number | null
}

export async function readAccountRows(collectionId: string): Promise<AccountRows> {
  const began = Date.now()
  const { rows, isComplete } = await userCollectionsApi.getCollectionImages(collectionId)
  return { images: rows.map((row) => toCollectionImage(row)), readAt: isComplete ? began : null }
}

/** A collection of the account's list; without rows they couldn't be read. */
export function toUserCollection(row: AccountCollection, rows: AccountRows | null): UserCollection {
  const images = rows?.images ?? []
  return {
    id: row.id,
    name: row.name || '',
    emoji: row.emoji || defaultCollection.emoji,
    description: row.description || '',
    color: row.color || defaultCollection.color,
    images,
    remoteImages: images,
    localArtifacts: [],
    type: row.type || 'remote',
    conversionStatus: row.conversionStatus || 'idle',
    shareDisabled: false,
    userId: row.user_id ?? null,
    createdAt: millisecondsOf(row.created_at),
    updatedAt: millisecondsOf(row.updated_at),
    isSystemCollection: false,
    isProtected: false,
    isLocalOnly: false,
    coverImage: row.cover_image ?? null,
    ...normalizePublication(row),
    imagesLoadFailed: rows === null,
  }
}

const millisecondsOf = (time: string | null | undefined) => new Date(time ?? 0).getTime() || Date.now()
