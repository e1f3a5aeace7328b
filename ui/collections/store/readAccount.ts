import { originalFromRecord } from '../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../shared/artwork'
import { withFieldsAsStrings } from '../../../shared/jsonObject'
import { AccountRowMatcher, type LibraryFile } from '../../../shared/artwork/accountRowMatcher'
import { normalizePublication, type AccountCollection } from '../records/accountCollection'
import { userCollectionsApi } from '../userCollectionsApi'
import { toCollectionImage } from '../records/accountImageRecords'
import { defaultCollection } from '../records/libraryRecords'
import type { UserCollection } from '../userCollection'

/** How many collections are read at the same time. The account server may refuse too many requests at once. */
export const collectionsAtOnce = 8

interface AccountRows {
  images: Artwork[]
  /**
   * When reading the rows began, in milliseconds since 1970. Null if the answer may be incomplete, so that a missing
   * row doesn't count as deleted.
   */
  readAt: number | null
}

/**
 * Reads a collection's rows, which are its pictures on the account, page by page. If another device removes a row
 * meanwhile, the following rows move up, and one of them may be missing in the answer. So an incomplete answer is read
 * a second time.
 *
 * If all rows that belong to `filesToExpect` are missing, the answer may be wrong. So the rows count as deleted only if
 * another answer says the same.
 */
export async function readAccountPicturesOfCollection(
  collectionId: string,
  filesToExpect: readonly LibraryFile[],
): Promise<AccountRows> {
  const once = await readOnce(collectionId)
  const first = once.readAt === null ? await readOnce(collectionId) : once
  if (first.readAt === null || !lacksAllRowsOf(filesToExpect, first)) return first
  const second = await readOnce(collectionId)
  const isAgreed = second.readAt !== null && lacksAllRowsOf(filesToExpect, second)
  return { ...second, readAt: isAgreed ? first.readAt : null }
}

function lacksAllRowsOf(files: readonly LibraryFile[], { images }: AccountRows): boolean {
  const synced = files.filter(({ serverSync }) => serverSync?.state === 'synced')
  const accountRows = new AccountRowMatcher(images)
  return synced.length > 0 && !synced.some((file) => accountRows.findConfirmedOrFirst(file))
}

async function readOnce(collectionId: string): Promise<AccountRows> {
  const began = Date.now()
  const { rows, isComplete } = await userCollectionsApi.getCollectionImages(collectionId)
  return { images: rows.map((row) => toCollectionImage(row)), readAt: isComplete ? began : null }
}

/**
 * Makes the window's record of a collection on the account. If the rows couldn't be read (`rows` is null), the
 * collection keeps its `previousImages`.
 */
export function toUserCollection(
  row: AccountCollection,
  userId: string,
  rows: AccountRows | null,
  previousImages: Artwork[] = [],
): UserCollection {
  const { name, emoji, description, color } = withFieldsAsStrings(row, [
    'name',
    'emoji',
    'description',
    'color',
  ])
  return {
    id: row.id,
    name: name || '',
    emoji: emoji || defaultCollection.emoji,
    description: description || '',
    color: color || defaultCollection.color,
    remoteImages: rows?.images ?? previousImages,
    localArtifacts: [],
    type: row.type || 'remote',
    conversionStatus: row.conversionStatus || 'idle',
    shareDisabled: false,
    userId: row.user_id || userId,
    createdAt: millisecondsOf(row.created_at),
    updatedAt: millisecondsOf(row.updated_at),
    isSystemCollection: false,
    isProtected: false,
    isLocalOnly: false,
    coverImage: row.cover_image ? originalFromRecord(row.cover_image) : null,
    ...normalizePublication(row),
    imagesLoadFailed: rows === null,
  }
}

const millisecondsOf = (time: string | null | undefined) => new Date(time ?? 0).getTime() || Date.now()
