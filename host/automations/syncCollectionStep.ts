import { setTimeout as pause } from 'node:timers/promises'
import { readArtwork } from '../../shared/artworkRecords'
import type { SyncCollectionStep } from '../../shared/bridge/automations'
import type { Host } from '../host'
import { syncCollectionToTv } from '../sending/collectionSync/collectionSync'
import type { OneTvRun } from './stepRunners'
import { tvKeyOf } from '../../shared/tvKeys'

const LOOK_MS = 500

/** Waits until no collection is being synced, because only one sync can run at a time. */
export async function waitUntilNoSyncRuns({
  collectionSyncRuns,
}: Pick<Host, 'collectionSyncRuns'>): Promise<void> {
  while (collectionSyncRuns.getActiveRun()) await pause(LOOK_MS)
}

/** Syncs a collection to one TV. The window shows the progress, as for a sync that the user starts in the window. */
export async function runSyncCollectionStep({ host, tv }: OneTvRun, params: SyncCollectionStep['params']) {
  const { collectionId, clearExisting, clearScope, orientationMode = 'landscape' } = params
  if (!collectionId) throw new Error('Choose a collection for this schedule')
  const remoteImages = Array.isArray(params.remoteImages) ? params.remoteImages.map(readArtwork) : []
  const state = await host.library.getCollectionState(collectionId)
  if (state.type !== 'local' && remoteImages.length === 0 && !state.localArtifacts.length) {
    throw new Error('This collection needs saved images before it can be scheduled')
  }
  const request = {
    collectionId,
    tvKey: tvKeyOf(tv)!,
    clearExisting: Boolean(clearExisting),
    clearScope,
    orientationMode,
    remoteImages,
  }
  await waitUntilNoSyncRuns(host)
  const status = await syncCollectionToTv(host, request, () => host.tvConnections.reach(tv))
  if (status.state === 'completed') return status
  // Throws after an incomplete sync. Otherwise, a one-time automation would count as completed.
  const reason = status.state === 'failed' ? 'Some images failed to sync to the TV.' : 'The sync was stopped.'
  throw new Error(('lastError' in status && status.lastError) || reason)
}
