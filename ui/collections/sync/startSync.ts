import toast from 'react-hot-toast'
import type { CancelledSync, ClearScope, SyncTarget, TvSyncStatus } from '../../../shared/bridge/library'
import { appStore } from '../../window/store/appStore'
import { toUserMessage } from '../../window/toUserMessage'
import type { ActiveSync } from './collectionSync'

interface SyncWish extends SyncTarget {
  tvName?: string | null
  /** Goes on with this run. */
  resumed?: ActiveSync | null
  clearScope?: ClearScope
  totalItems?: number
}

/**
 * Sends a collection to a TV. The window follows it from the first moment; how it ends is told by the
 * sidebar. Answers null when the host has refused it, once its user has read why.
 */
export async function startSync(
  wish: SyncWish,
  { getState, getActions }: Pick<typeof appStore, 'getState' | 'getActions'> = appStore,
): Promise<TvSyncStatus | CancelledSync | null> {
  const { collectionId, tvKey, tvName = null, resumed = null, clearScope = 'none', totalItems } = wish
  const { collectionSync, userCollections } = getActions()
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
      clearScope,
    })
  } catch (error) {
    console.error('Failed to sync collection:', error)
    // The host may have told the end already, and then that is the last word on this run.
    const latest = getState().collectionSync.active
    if (latest?.collectionId === collectionId && latest.state === 'syncing') {
      const work = resumed ? 'resume collection sync' : 'sync collection to TV'
      toast.error(toUserMessage(error, `Failed to ${work}`))
      // Another collection may be on its way.
      collectionSync.setActive(resumed ?? before)
    }
    return null
  }
}
