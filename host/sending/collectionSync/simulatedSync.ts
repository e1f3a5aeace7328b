import { setTimeout as pause } from 'node:timers/promises'
import type { CancelledSync, SimulatedSyncRequest, TvSyncStatus } from '../../../shared/bridge/library'
import type { Host } from '../../host'
import { createSyncStatusItem, loadSyncItems } from './syncItems'
import { SyncProgress } from './syncProgress'

const tvKey = 'simulated-tv'
const tvName = 'Simulated TV'

/**
 * Imitates a sync without a TV, to test how the window shows syncs. Sends events and stores a status like a real sync.
 */
export async function simulateCollectionTvSync(
  host: Pick<Host, 'library' | 'pushes' | 'activeCollectionSync'>,
  request: SimulatedSyncRequest,
): Promise<TvSyncStatus | CancelledSync> {
  const { collectionId = '', deleteCount = 12, deleteDelayMs = 1200 } = request
  const { minUploadDelayMs: shortest = 5000, maxUploadDelayMs: longest = 8000 } = request
  const { activeCollectionSync: runs } = host
  const items = await loadSyncItems(host, request)
  runs.forgetStopRequest(collectionId, tvKey)
  const isStopped = () => runs.isStopRequested(collectionId, tvKey)

  const startedAt = new Date().toISOString()
  const progress = new SyncProgress(host, { collectionId, tvKey, tvName, startedAt })
  progress.counts.totalItems = progress.counts.uploadTotalItems = items.length
  await progress.storePlan({ items: {} }, { replaceItems: true })
  progress.tellWindow('delete', { totalDeleteCount: deleteCount })
  await pause(deleteDelayMs)
  progress.counts.deletedCount = deleteCount
  await progress.storeOrEndSync({})
  for (const [index, item] of items.entries()) {
    if (isStopped()) break
    progress.tellWindow('upload', { currentItem: index + 1, itemId: item.itemId })
    await pause(shortest + Math.floor(Math.random() * Math.max(0, longest - shortest + 1)))
    const record = createSyncStatusItem(item, {
      status: 'uploaded',
      contentId: `SIM-${index + 1}`,
      categoryId: 'SIMULATED',
      uploadedAt: new Date().toISOString(),
    })
    await progress.storeOutcomeOrEndSync(record)
  }
  const end = isStopped() ? progress.endEarly('stopped') : progress.end()
  runs.forgetStopRequest(collectionId, tvKey)
  return end
}
