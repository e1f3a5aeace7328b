import toast from 'react-hot-toast'
import type { CancelledSync, ClearScope, SyncTarget, TvSyncStatus } from '../../../shared/bridge/library'
import { sendFailureMessage } from '../../window/sendFailureMessage'
import { appStore } from '../../store/appStore'
import type { ActiveSync } from './activeSync'
import { confirmClearing } from './confirmClearing'

interface SyncWish extends SyncTarget {
  tvName?: string | null
  /** The stopped sync that is continued. */
  resumed?: ActiveSync | null
  clearScope?: ClearScope
  totalItems?: number
}

const DAY_MS = 24 * 60 * 60 * 1000

/** True if the user confirmed long ago what the sync still has to delete. They may not remember it. */
function isConfirmationOld(status: TvSyncStatus | null): boolean {
  const { confirmedAt, pieces = {} } = status?.toClear ?? {}
  return Object.keys(pieces).length > 0 && Date.now() - Date.parse(confirmedAt!) > DAY_MS
}

/**
 * Sends a collection to a TV. The sidebar shows the progress and the result. Returns null if the
 * sync couldn't start or has stopped with an error; the user is told why.
 */
export async function startSync(
  wish: SyncWish,
  { getState, getActions }: Pick<typeof appStore, 'getState' | 'getActions'> = appStore,
): Promise<TvSyncStatus | CancelledSync | null> {
  const { collectionId, tvKey, tvName = null, resumed = null, clearScope = 'none', totalItems } = wish
  const { collectionSync, userCollections } = getActions()
  const status = resumed && (await userCollections.getCollectionTvSyncStatus({ collectionId, tvKey }))
  const isAskingAgain = isConfirmationOld(status)
  if (isAskingAgain) {
    const collection = getState().userCollections.collections.find(({ id }) => id === collectionId)
    const names = { tvName: status!.tvName, collectionName: collection?.name }
    if (!(await confirmClearing(status!.clearScope ?? 'none', names))) return null
  }
  const before = getState().collectionSync.active
  const counts = {
    totalItems,
    uploadTotalItems: totalItems,
    uploadedCount: 0,
    skippedDuplicateCount: 0,
    deletedCount: 0,
  }
  collectionSync.setActive({
    ...(resumed ?? { ...counts, collectionId, tvKey, tvName }),
    state: 'syncing',
    phase: 'prepare',
    currentItem: 0,
    failedCount: 0,
    lastError: null,
    finishedAt: null,
    updatedAt: Date.now(),
    resumed,
  })
  try {
    return await userCollections.applyCollectionToTv({
      collectionId,
      tvKey,
      resume: resumed !== null,
      clearExisting: clearScope === 'all',
      clearScope: isAskingAgain ? status!.clearScope : clearScope,
    })
  } catch (error) {
    console.error('Failed to sync collection:', error)
    // If the host has already reported how the sync has ended, its report stays visible.
    const latest = getState().collectionSync.active
    if (latest?.collectionId === collectionId && latest.state === 'syncing') {
      toast.error(sendFailureMessage(error, null, resumed ? 'resume sync' : 'sync collection'))
      // Shows the previous sync again, because another collection may still be syncing.
      collectionSync.setActive(resumed ?? before)
    }
    return null
  }
}
