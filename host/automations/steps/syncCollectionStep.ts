import { setTimeout as pause } from 'node:timers/promises'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { SyncCollectionStep } from '../../../shared/bridge/automations'
import { requestedDeletionScopeOf } from '../../../shared/automations/clearingTvs'
import type { Host } from '../../host'
import { syncCollectionToTv } from '../../sending/collectionSync/collectionSync'
import { countPhotosElsewhere } from '../account/photosOnOtherComputers'
import type { OneTvRun } from './runOnTvs'
import { tvKeyOf } from '../../../shared/tvKeys'

const LOOK_MS = 500

/** Waits until no collection is being synced, because only one sync can run at a time. */
export async function waitUntilNoSyncRuns({
  activeCollectionSync,
}: Pick<Host, 'activeCollectionSync'>): Promise<void> {
  while (activeCollectionSync.getActiveRun()) await pause(LOOK_MS)
}

/** Syncs a collection to one TV. The window shows the progress, as for a sync that the user starts in the window. */
export async function runSyncCollectionStep(run: OneTvRun, storedParams: SyncCollectionStep['params']) {
  const { host, tv, wakeReason } = run
  const { request, photosElsewhere } = await readCollectionWhenNoSyncRuns(run, storedParams)
  const status = await syncCollectionToTv(host, request, (_tv, signal) =>
    host.tvConnections.reach(tv, wakeReason, { signal }),
  )
  if (status.state !== 'completed') {
    // Throws after an incomplete sync, so that a one-time automation doesn't count as completed.
    const reason =
      status.state === 'failed' ? 'Some images failed to sync to the TV.' : 'The sync was stopped.'
    throw new Error(('lastError' in status && status.lastError) || reason)
  }
  if (photosElsewhere === 0) return status
  const [photos, them] =
    photosElsewhere === 1 ? ['1 photo was', 'it'] : [`${photosElsewhere} photos were`, 'them']
  // The user may read this text on another computer, which has the photos. So it doesn't say "this computer".
  const shortfall = `${photos} left out: the computer that did this run doesn't have ${them}.`
  return { ...status, shortfall }
}

/**
 * Returns the request for a sync that can start now. The collection is read after other syncs have ended, because it
 * may have been emptied or deleted meanwhile. A sync that replaces the TV's art would otherwise leave the TV empty.
 */
async function readCollectionWhenNoSyncRuns(
  { host, tv, withCurrentPictures }: OneTvRun,
  stored: SyncCollectionStep['params'],
) {
  for (;;) {
    await waitUntilNoSyncRuns(host)
    const step = await withCurrentPictures({ type: 'sync-collection', params: stored })
    const params = step.params as SyncCollectionStep['params']
    const { collectionId, clearExisting, clearScope, orientationMode = 'landscape' } = params
    if (!collectionId) throw new Error('Choose a collection for this schedule')
    const remoteImages = Array.isArray(params.remoteImages) ? params.remoteImages.map(artworkFromRecord) : []
    const collection = await host.library.getCollectionState(collectionId)
    const { type, localArtifacts } = collection
    const isEmpty = remoteImages.length === 0 && localArtifacts.length === 0
    if (isEmpty && (type !== 'local' || requestedDeletionScopeOf(params) === 'all')) {
      throw new Error('This collection needs saved images before it can be scheduled')
    }
    if (host.activeCollectionSync.getActiveRun()) continue
    const request = {
      collectionId,
      tvKey: tvKeyOf(tv)!,
      clearExisting: Boolean(clearExisting),
      clearScope,
      orientationMode,
      remoteImages,
    }
    return { request, photosElsewhere: countPhotosElsewhere(params, collection) }
  }
}
