import { setTimeout as pause } from 'node:timers/promises'
import type { SimulatedSyncRequest, TvSyncStatus } from '../../../shared/bridge/library'
import type { Host } from '../../host'
import { loadSyncItems, stoppedText } from './collectionSync'
import { createSyncStatusItem } from './syncItems'

const tvKey = 'simulated-tv'
const tvName = 'Simulated TV'

/**
 * Imitates a sync without a TV, to test how the window shows syncs. Sends events and stores a status like a real sync.
 */
export async function simulateCollectionTvSync(
  host: Pick<Host, 'library' | 'pushes' | 'collectionSyncRuns'>,
  request: SimulatedSyncRequest,
): Promise<TvSyncStatus> {
  const { collectionId = '', deleteCount = 12, deleteDelayMs = 1200 } = request
  const { minUploadDelayMs: shortest = 5000, maxUploadDelayMs: longest = 8000 } = request
  const { library, pushes, collectionSyncRuns: runs } = host
  const items = await loadSyncItems(host, request)
  const totals = { totalItems: items.length, uploadTotalItems: items.length }
  runs.forgetStopRequest(collectionId, tvKey)
  const isStopped = () => runs.isStopRequested(collectionId, tvKey)
  const tell = (
    progress: Omit<
      Parameters<typeof pushes.toActiveWindow<'collections.onTvSyncProgress'>>[1],
      'collectionId' | 'tvKey' | 'tvName' | 'totalItems' | 'uploadTotalItems'
    >,
  ) =>
    pushes.toActiveWindow('collections.onTvSyncProgress', {
      collectionId,
      tvKey,
      tvName,
      ...totals,
      ...progress,
    })
  const store = (patch: Partial<TvSyncStatus>) => library.updateTvSyncStatus(collectionId, tvKey, patch)

  const counts = { uploadedCount: 0, skippedDuplicateCount: 0, failedCount: 0 }
  const startedAt = new Date().toISOString()
  const beginning = { state: 'syncing', tvName, startedAt, finishedAt: null, lastError: null } as const
  await library.updateTvSyncStatus(
    collectionId,
    tvKey,
    { ...beginning, ...totals, ...counts, deletedCount: 0, items: {} },
    { replaceItems: true },
  )
  const end = async (state: 'completed' | 'interrupted', lastError: string | null) => {
    const result = { state, lastError, ...counts, deletedCount: deleteCount }
    const status = await store({ ...result, finishedAt: new Date().toISOString() })
    tell({ phase: 'complete', currentItem: counts.uploadedCount, ...result })
    runs.forgetStopRequest(collectionId, tvKey)
    return status
  }

  tell({ phase: 'delete', deletedCount: 0, totalDeleteCount: deleteCount })
  await pause(deleteDelayMs)
  await store({ deletedCount: deleteCount })
  if (isStopped()) return end('interrupted', stoppedText)
  for (const [index, item] of items.entries()) {
    tell({ phase: 'upload', currentItem: index + 1, itemId: item.itemId })
    await pause(shortest + Math.floor(Math.random() * Math.max(0, longest - shortest + 1)))
    counts.uploadedCount += 1
    const record = createSyncStatusItem(item, {
      status: 'uploaded',
      contentId: `SIM-${index + 1}`,
      categoryId: 'SIMULATED',
      uploadedAt: new Date().toISOString(),
    })
    await store({ ...counts, items: { [record.syncItemId]: record } })
    if (isStopped()) return end('interrupted', stoppedText)
  }
  return end('completed', null)
}
