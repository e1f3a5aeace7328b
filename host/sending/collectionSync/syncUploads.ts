import type { SyncStatusItem } from '../../../shared/bridge/library'
import { messageOf } from '../../../shared/messageOf'
import type { Host } from '../../host'
import { isRetryableUploadError } from '../pictureUploads'
import type { OldPieces } from './oldPieces'
import type { Preparation, PreparedPicture, PreparedPictures } from './preparedPictures'
import { SyncEnded, type RunningSync } from './runningSync'
import { artworkOf, createSyncStatusItem, listSyncItems, type SyncItem } from './syncItems'
import type { SyncProgress } from './syncProgress'

type Services = Pick<Host, 'library' | 'uploads' | 'tvConnections'>

/** Sends the pictures of a sync to the TV, one after another. */
export class SyncUploads {
  constructor(
    private readonly services: Services,
    private readonly sync: RunningSync,
    private readonly progress: SyncProgress,
    private readonly oldPieces: OldPieces,
  ) {}

  /**
   * Sends the pictures. As soon as the first one is ready, deletes the old pieces that the user wants to replace. A
   * picture that can't be sent is recorded as failed, and the next one follows. Throws `SyncEnded` if the sync ends
   * early.
   */
  async sendAllAndDeleteOldPieces(items: readonly SyncItem[], pictures: PreparedPictures): Promise<void> {
    const { sync, progress, oldPieces } = this
    try {
      for (const [index, item] of items.entries()) {
        const tellNext = () =>
          progress.tellWindow('upload', { currentItem: progress.processedCount + 1, itemId: item.itemId })
        if (oldPieces.isCleared) tellNext()
        const prepared = await pictures.takeOrPrepare(index)
        try {
          sync.throwIfStopped()
          if (await this.wasRemoved(item, prepared)) {
            await progress.subtractRemovedPictureOrEndSync()
            continue
          }
          if (!prepared.ok) {
            await progress.storeOutcomeOrEndSync(failureOf(item, prepared.error))
            continue
          }
          // Old pieces are deleted only after the first new picture is ready. Otherwise, the TV would be left empty if
          // no new picture can be made.
          if (!oldPieces.isCleared) {
            await oldPieces.deletePiecesWithoutNewCopy()
            tellNext()
          }
          pictures.prepareInAdvance(index + 1)
          await progress.storeOutcomeOrEndSync(await this.send(item, prepared.picture))
        } finally {
          if (prepared.ok) await pictures.deleteIfTemporary(prepared.picture)
        }
        sync.throwIfStopped()
      }
    } finally {
      await pictures.deletePreparedInAdvance()
    }
  }

  /** Sends a picture, and returns what has become of it. */
  private async send(item: SyncItem, { path }: PreparedPicture): Promise<SyncStatusItem> {
    const { sync, oldPieces } = this
    const { uploads, tvConnections } = this.services
    try {
      const isReplacing = await oldPieces.deleteOldPieceBeforeSending(item)
      const result = await uploads.sendUnlessOnTv(path, sync.tv, {
        artwork: artworkOf(item),
        attempts: 3,
        // The old copy is deleted already, so the new one is sent even if the user stops the sync. Without this, the TV
        // would lose the picture.
        shouldAbort: () => !isReplacing && sync.isStopped,
        purpose: {
          syncItemId: item.syncItemId,
          // The collection may get another id while the picture is being sent.
          get collectionId() {
            return sync.ids.collectionId
          },
        },
        formerPurposes: oldPieces.pieceReplacedBy(item)?.entry,
      })
      const { skippedDuplicate, version, content_id: contentId, category_id: categoryId } = result
      if (contentId) await oldPieces.shownPiece.showInsteadOfDeleted({ contentId, categoryId, version })
      return createSyncStatusItem(item, {
        status: skippedDuplicate ? 'skipped_duplicate' : 'uploaded',
        contentId: contentId || null,
        categoryId: categoryId || null,
        imageHash: result.image_hash,
        uploadedAt: new Date().toISOString(),
        ...(version && { version }),
        ownedUpload: !skippedDuplicate,
      })
    } catch (error) {
      if (error instanceof SyncEnded) throw error
      sync.throwIfStopped()
      if (isRetryableUploadError(error) && !tvConnections.isConnected(sync.tv)) {
        throw new SyncEnded('connection-lost')
      }
      return failureOf(item, error)
    }
  }

  /**
   * Whether the user has removed the picture from the collection while its file was being made. Unchanged library files
   * need no check, because they were found in the collection a moment ago.
   */
  private async wasRemoved(item: SyncItem, prepared: Preparation): Promise<boolean> {
    if (prepared.ok && !prepared.picture.isTemporary) return false
    const { collectionId, remoteImages } = this.sync.ids
    if (item.kind === 'download') {
      const rows = remoteImages && listSyncItems({ remoteImages })
      return rows !== undefined && !rows.some(({ syncItemId }) => syncItemId === item.syncItemId)
    }
    // If the library or the collection's manifest can't be read, the picture counts as not removed: another computer
    // may have added it, and this computer's own list may lack it.
    const { library } = this.services
    const state = await library
      .requireLibrary()
      .then(() => library.getCollectionState(collectionId))
      .catch(() => null)
    return state !== null && !state.localArtifacts.some(({ assetId }) => assetId === item.assetId)
  }
}

const failureOf = (item: SyncItem, error: unknown): SyncStatusItem =>
  createSyncStatusItem(item, { status: 'failed', error: messageOf(error) })
