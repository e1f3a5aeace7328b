import type {
  ConversionProgress,
  ConversionRequest,
  CreationAttempts,
  LibraryAccessMissing,
} from '../../shared/bridge/library'
import type { Host } from '../host'
import { syncCollectionToTv } from '../sending/collectionSync/collectionSync'
import { simulateCollectionTvSync } from '../sending/collectionSync/simulatedSync'
import type { Handlers } from './registry'
import { reachTvOrShowDialogAndThrow } from './reachTvOrShowDialogAndThrow'
import { newWakeReason } from '../tv/wakeReason'

const ATTEMPTS_KEY = 'collectionCreationAttempts'

export const collectionsHandlers = (host: Host): Handlers => {
  const { library, pictures, settings, storage, activeCollectionSync, automations, pushes } = host
  const withProgressEvents = (request: ConversionRequest) => ({
    ...request,
    imageProcessor: pictures,
    onProgress: (progress: ConversionProgress) =>
      pushes.toMainOrOnboardingWindow('collections.onConversionProgress', progress),
  })

  /**
   * Waits for `read` and returns its result. If Orvella isn't allowed to read the library, returns `nothing` and tells
   * the window why.
   */
  const readOrReportMissingAccess = async <T>(read: Promise<T>, nothing: T): Promise<T> => {
    try {
      return await read
    } catch (error) {
      const { code, path, reason, message } = error as Error & LibraryAccessMissing & { code?: string }
      if (code !== 'LIBRARY_ACCESS_DENIED') throw error
      pushes.toMainOrOnboardingWindow('library.onAccessMissing', { path, reason, message })
      return nothing
    }
  }

  return {
    'collections.getDesktopStates': (_context, collectionIds) =>
      readOrReportMissingAccess(library.getCollectionStates(collectionIds), {}),
    'collections.getSummaries': () => readOrReportMissingAccess(library.getCollectionSummaries(), []),
    'collections.getCreationAttempts': () =>
      structuredClone(storage.view<CreationAttempts>(ATTEMPTS_KEY, 'object') ?? {}) as CreationAttempts,
    'collections.keepCreationAttempt': async (_context, collectionId, attempt) => {
      const { [collectionId]: _, ...others } = storage.view<CreationAttempts>(ATTEMPTS_KEY, 'object') ?? {}
      const attempts = attempt ? { ...others, [collectionId]: attempt } : others
      const isKept = await storage.atomicWrite(ATTEMPTS_KEY, attempts, 'object')
      if (!isKept) throw new Error("Orvella couldn't save this attempt.")
    },
    'collections.getLocalArtifacts': (_context, collectionId) => library.getLocalArtifacts(collectionId),
    'collections.getConversionStatus': (_context, collectionId) => library.getConversionStatus(collectionId),
    'collections.updateMetadata': (_context, { collectionId, metadata }) =>
      library.updateCollectionMetadata(collectionId, metadata),

    'collections.convertToLocal': (_context, request) => library.convertToLocal(withProgressEvents(request)),
    'collections.resumeConversion': (_context, request) =>
      library.resumeConversion(withProgressEvents(request)),
    'collections.appendToLocal': (_context, request) =>
      library.appendToLocalCollection(withProgressEvents(request)),
    'collections.saveToDownloads': (_context, download) => library.savePreparedImageToDownloads(download),

    'collections.removeLocalArtifact': (_context, collectionId, ...assetIds) =>
      library.removeLocalArtifact(collectionId, ...assetIds),
    'collections.reconcileServerArtifacts': (_context, { collectionId, ...found }) =>
      library.matchWithAccount(collectionId, found),
    'collections.promoteLocalOnly': async (_context, request) => {
      const promoted = await library.promoteLocalOnlyCollection(request)
      await automations.changeReferencedId(
        'collection',
        request.sourceCollectionId,
        request.targetCollectionId,
      )
      return promoted
    },
    'collections.deleteDesktopState': (_context, collectionId, options) =>
      library.deleteCollection(collectionId, options),

    'collections.getTvSyncStatus': (_context, collectionId, tvKey) =>
      library.getTvSyncStatus(collectionId, tvKey),
    'collections.getActiveTvSyncs': async () => {
      const run = activeCollectionSync.getActiveRun()
      const syncs = await library.listTvSyncStatuses({ states: ['syncing', 'interrupted', 'failed'] })
      const saved = settings.current().tv.selectedTVs.map(({ deviceKey }) => deviceKey)
      return syncs
        .filter(({ tvKey, isDismissed }) => saved.includes(tvKey) && !isDismissed)
        .map((sync) => ({
          ...sync,
          isRunning: sync.collectionId === run?.collectionId && sync.tvKey === run.tvKey,
        }))
    },
    'collections.dismissTvSync': async (_context, { collectionId, tvKey }) => {
      await library.updateExistingTvSyncStatus(collectionId, tvKey, { isDismissed: true })
    },
    'collections.picturesChanged': (_context, collectionId, remoteImages) =>
      activeCollectionSync.updateRemoteImages(collectionId, remoteImages),
    'collections.applyCollectionToConnectedTv': (context, request) =>
      // If the TV can't be reached, the sync fails before the user has closed the dialog that says so, because
      // automations wait until the sync has ended.
      syncCollectionToTv(host, request, (tv, signal) =>
        reachTvOrShowDialogAndThrow(host, context, tv, newWakeReason('a person syncs a collection'), {
          failsBeforeDialogCloses: true,
          signal,
        }),
      ),
    'collections.simulateCollectionTvSync': (_context, request) => simulateCollectionTvSync(host, request),
    'collections.cancelCollectionTvSync': (_context, target) => activeCollectionSync.requestStop(target),
  }
}
