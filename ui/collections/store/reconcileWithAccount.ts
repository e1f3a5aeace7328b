import { thunk } from 'easy-peasy'
import type { Artwork, ServerSync } from '../../../shared/artwork'
import type { ReconcileRequest } from '../../../shared/bridge/library'
import { AccountRowMatcher } from '../../../shared/artwork/accountRowMatcher'
import { idAsText } from '../../../shared/artwork/artworkReaders'
import { hostBridge } from '../../bridge'
import type { UserCollections } from './userCollections'
import { isLocalOnlyCollection } from '../records/libraryRecords'
import { filesInDisplayOrder } from '../records/filesInDisplayOrder'
import type { UserCollection } from '../userCollection'

type Reconciliation = Required<Omit<ReconcileRequest, 'collectionId'>>

/**
 * Tells the library which file belongs to which row, and which files other devices have removed. A row is the account's
 * record of a picture in a collection.
 */
export const reconcileSyncedLocalArtifacts: UserCollections['reconcileSyncedLocalArtifacts'] = thunk(
  async (actions, { collection, rowsReadAt }) => {
    const plan = planReconciliation(collection, rowsReadAt)
    if (!plan) return { synced: 0, removed: 0 }
    await hostBridge.collections.reconcileServerArtifacts({ collectionId: collection.id, ...plan })
    await actions.refreshCollectionDesktopState(collection.id)
    return { synced: plan.syncedArtifacts.length, removed: plan.removedAssetIds.length }
  },
)

/**
 * Returns the changes that the library needs. Null if there are none, or if the account's rows couldn't be read. A file
 * counts as removed on another device only if its row existed before the rows were read and is missing now. Files that
 * never had a row are kept.
 */
export function planReconciliation(
  collection: UserCollection,
  rowsReadAt: number | null,
): Reconciliation | null {
  const { userId, imagesLoadFailed, serverRowMissing, localArtifacts: files } = collection
  if (isLocalOnlyCollection(collection) || !userId || imagesLoadFailed || serverRowMissing) return null
  if (!files?.length) return null

  const rows = collection.remoteImages
  const accountRows = new AccountRowMatcher(rows)
  const found = files.map((file) => ({ file, match: accountRows.findConfirmedOrFirst(file) }))
  const isGone = ({ file, match }: (typeof found)[number]) =>
    !match && rowsReadAt !== null && Date.parse(file.serverSync?.syncedAt ?? '') < rowsReadAt
  const removed = new Set(found.filter(isGone).map(({ file }) => file))

  const now = new Date().toISOString()
  const syncedArtifacts = found.flatMap(({ file, match }) => {
    const link = match && identifyingFieldsOfRow(match.row)
    if (!link || isSameLink(link, file.serverSync)) return []
    const isSameRow = file.serverSync?.rowId === link.rowId
    return { assetId: file.assetId, ...link, syncedAt: (isSameRow && file.serverSync?.syncedAt) || now }
  })

  const kept = files.filter((file) => !removed.has(file))
  const wanted = filesInDisplayOrder(kept, rows).map(({ assetId }) => String(assetId))
  const present = kept.toSorted((left, right) => (left.order ?? 0) - (right.order ?? 0))
  const isInOrder = wanted.every((assetId, place) => assetId === present[place]?.assetId)
  if (syncedArtifacts.length === 0 && removed.size === 0 && isInOrder) return null
  return {
    syncedArtifacts,
    removedAssetIds: [...removed].map(({ assetId }) => String(assetId)),
    orderedAssetIds: wanted,
  }
}

const isSameLink = (link: ReturnType<typeof identifyingFieldsOfRow>, known: ServerSync | null | undefined) =>
  known?.state === 'synced' &&
  (['rowId', 'imageId', 'imageSource', 'variantKey'] as const).every(
    (field) => String(known[field] ?? '') === String(link[field] ?? ''),
  )

/**
 * Returns the fields that identify a picture in the account's list of a collection. The library stores them with the
 * picture's file.
 */
export function identifyingFieldsOfRow(row: Artwork): Omit<ServerSync, 'state' | 'syncedAt'> {
  return {
    rowId: idAsText(row.id),
    imageId: row.original?.id ?? null,
    imageSource: row.original?.source ?? null,
    variantKey: row.variantKey || '',
  }
}
