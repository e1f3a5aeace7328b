import type { ClearScope, SyncTarget, TvSyncStatus } from '../../../shared/bridge/library'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import { appStore } from '../../appStore'
import { runSendOrShowError } from '../../send/sending/runSendOrShowError'
import type { ActiveSync } from './activeSync'
import { confirmRemovalFromTv } from './confirmRemovalFromTv'

interface SyncStart extends SyncTarget {
  tvName?: string | null
  /** The stopped sync to continue. Null for a new sync. */
  resumed?: ActiveSync | null
  /** What a new sync removes from the TV. The caller must have asked the user with `confirmRemovalFromTv`. */
  clearScope?: ClearScope
  totalItems?: number
}

const DAY_MS = 24 * 60 * 60 * 1000

/** Whether the user must confirm again what the sync will delete. After a day, they may not remember their answer. */
function isConfirmationOld(status: TvSyncStatus | null): boolean {
  const { confirmedAt, pieces = {} } = status?.toClear ?? {}
  return Object.keys(pieces).length > 0 && Date.now() - Date.parse(confirmedAt!) > DAY_MS
}

/**
 * Sends a collection to a TV, and resolves when the sync has ended. The sidebar shows the progress and the result. If
 * the sync can't start or stops with an error, tells the user why. Before an old sync is continued, the user may have
 * to confirm again what it removes from the TV.
 */
export async function runCollectionSyncOrShowError(
  request: SyncStart,
  { getState, getActions }: Pick<typeof appStore, 'getState' | 'getActions'> = appStore,
): Promise<void> {
  const { collectionId, tvKey, tvName = null, resumed = null, clearScope = 'none', totalItems } = request
  const { collectionSync, userCollections } = getActions()
  const status = resumed && (await userCollections.getCollectionTvSyncStatus({ collectionId, tvKey }))
  const tv = getState().tvManagement.selectedTVs.find((one) => tvKeyOf(one) === tvKey)
  const isAskingAgain = isConfirmationOld(status)
  if (isAskingAgain) {
    const collection = getState().userCollections.collections.find(({ id }) => id === collectionId)
    const names = { tvName: tv ? tvNameOf(tv) : status!.tvName, collectionName: collection?.name }
    if (!(await confirmRemovalFromTv(status!.clearScope ?? 'none', names))) return
  }
  // The host syncs without the page, so the user may close the window in the meantime.
  await runSendOrShowError(tv ? [tv] : [], resumed ? 'resume sync' : 'sync collection', async () => {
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
      await userCollections.applyCollectionToTv({
        collectionId,
        tvKey,
        resume: resumed !== null,
        clearExisting: clearScope === 'all',
        clearScope: isAskingAgain ? status!.clearScope : clearScope,
      })
    } catch (error) {
      // If the host has already reported how the sync has ended, its report stays visible.
      const latest = getState().collectionSync.active
      if (latest?.collectionId !== collectionId || latest.state !== 'syncing') return
      // Shows the sync again that the sidebar showed before. It may belong to another collection and still be running.
      collectionSync.setActive(resumed ?? before)
      throw error
    }
  })
}
