import type { ClearScope, PiecesToClear } from '../../../shared/bridge/library'
import { hasCode } from '../../../shared/errorCodes'
import type { Host } from '../../host'
import { isTvRefusal } from '../../tv/tvRefusals'
import type { LedgerEntry } from '../uploadLedger'
import { SyncEnded, type RunningSync } from './runningSync'
import { ShownPiece } from './shownPiece'
import type { SyncItem } from './syncItems'
import type { SyncPlan } from './syncPlan'
import type { ItemOnTv } from './syncSituation'
import { allCollectionsSyncedToTv, hasOtherPurpose, isToClear } from './piecesToClear'
import { imageCountText } from '../../../shared/imageCountText'
import type { SyncProgress } from './syncProgress'

type Services = Pick<Host, 'artChoices' | 'library' | 'uploadLedger' | 'tvConnections' | 'pieceActions'>

/**
 * Deletes old pieces from the TV during a sync: those that new copies replace, and others that the user no longer wants
 * on the TV. The methods throw if the TV doesn't confirm a deletion.
 */
export class OldPieces {
  /** The old pieces of the pictures that the sync sends again. */
  private readonly replaced: ReadonlyMap<SyncItem, ItemOnTv>
  /** Whether all old pieces are deleted, except those that new copies replace. */
  isCleared: boolean
  readonly shownPiece: ShownPiece
  private toClear: PiecesToClear | null
  private readonly clearScope: ClearScope

  constructor(
    private readonly services: Services,
    private readonly sync: RunningSync,
    private readonly progress: SyncProgress,
    { toClear, clearScope, replaced }: SyncPlan,
  ) {
    this.shownPiece = new ShownPiece(services, sync)
    this.toClear = toClear
    this.clearScope = clearScope
    this.isCleared = toClear === null
    this.replaced = new Map(replaced.map((one) => [one.item, one]))
  }

  /** The old piece that the item's new copy replaces. Also returns it after it was deleted. */
  pieceReplacedBy(item: SyncItem): ItemOnTv | undefined {
    return this.replaced.get(item)
  }

  /** Deletes the old pieces that no new copy replaces. `deleteOldPieceBeforeSending` deletes each of the others. */
  async deletePiecesWithoutNewCopy(): Promise<void> {
    if (this.isCleared) return
    const replaced = new Set([...this.replaced.values()].map(({ entry }) => entry.contentId))
    const toDelete = Object.keys(this.toClear!.pieces).filter((id) => !replaced.has(id))
    this.progress.tellWindow('delete', { totalDeleteCount: toDelete.length })
    if (toDelete.length > 0) await this.delete(toDelete)
    this.progress.tellWindow('delete', { totalDeleteCount: toDelete.length })
    this.isCleared = true
    this.sync.throwIfStopped()
  }

  /**
   * Deletes the old piece of a picture whose new copy is ready to be sent. Returns false if there is no old piece, or
   * if it is deleted already.
   */
  async deleteOldPieceBeforeSending(item: SyncItem): Promise<boolean> {
    const old = this.replaced.get(item)
    if (!old || !(await this.entryIfLeft(old))) return false
    await this.delete([old.entry.contentId!])
    return true
  }

  /**
   * Deletes the old pieces that are still on the TV, and copies of pictures that were removed from the collection
   * during the sync. Call this when all pictures are sent.
   */
  async deleteRemaining(): Promise<void> {
    // Keeps the TV's art if the collection was emptied during the sync, because nothing would replace it.
    const mayClear = this.clearScope !== 'all' || this.progress.counts.totalItems > 0
    if (mayClear) await this.deletePiecesWithoutNewCopy()
    await this.deleteCopiesOfRemovedPictures()
  }

  /**
   * Deletes the old copies of pictures that were removed from the collection during this sync. No new copy has replaced
   * them. Copies that another collection needs are kept, unless the user wanted to delete everything.
   */
  private async deleteCopiesOfRemovedPictures(): Promise<void> {
    const others = await allCollectionsSyncedToTv(this.services, this.sync)
    const toDelete = new Set<string>()
    for (const old of this.replaced.values()) {
      const entry = await this.entryIfLeft(old)
      if (!entry) continue
      const isNeeded = hasOtherPurpose(entry, this.sync.ids.collectionId, others)
      if (this.clearScope === 'all' || !isNeeded) toDelete.add(entry.contentId!)
    }
    if (toDelete.size > 0) await this.delete([...toDelete])
  }

  /**
   * The upload ledger's entry for an old piece. Null if the piece was deleted already, which happens if two pictures of
   * the collection share it. Its id may belong to another photo by now.
   */
  private async entryIfLeft({ hash, entry: { contentId } }: ItemOnTv): Promise<LedgerEntry | null> {
    const entry = await this.services.uploadLedger.getEntry(this.sync.tv, hash)
    return entry?.contentId === contentId && isToClear(this.toClear, entry) ? entry : null
  }

  private async delete(contentIds: readonly string[]): Promise<void> {
    const { tvConnections, pieceActions } = this.services
    const { sync, progress } = this
    // `noteDeletion` asks the TV which piece it shows. The TV may be switched off meanwhile, so `reach` is called
    // afterwards, and then ends the sync.
    await this.shownPiece.noteDeletion(contentIds)
    await tvConnections.reach(sync.tv, null).catch(() => {
      throw new SyncEnded('connection-lost')
    })
    const { pieces, uncertain = [] } = this.toClear!
    // TVs give the ids of deleted pieces to new pictures. If Orvella ends before the TV has confirmed the deletion, it
    // can't tell later whether a piece without a date is still the old one. So these ids are stored first, and the next
    // sync doesn't delete their pieces.
    const undated = contentIds.filter((id) => !pieces[id])
    if (undated.length > 0) {
      await progress.storeOrEndSync({ toClear: { ...this.toClear!, uncertain: [...uncertain, ...undated] } })
    }
    let isRefused = false
    const { deleted, failed } = await pieceActions
      .delete(tvConnections.to(sync.tv), contentIds, pieces)
      .catch((error: unknown) => {
        if (hasCode(error, 'NOT_CONNECTED')) throw new SyncEnded('connection-lost')
        if (!isTvRefusal(error)) throw error
        isRefused = true
        return { deleted: [], failed: [...contentIds] }
      })
    // A TV that hasn't confirmed a deletion may still be busy with it, unless it has refused the request.
    const mayBeDeleted = isRefused ? [] : undated.filter((id) => failed.includes(id))
    const left = Object.entries(pieces).filter(([id]) => !contentIds.includes(id) || failed.includes(id))
    this.toClear = {
      ...this.toClear!,
      pieces: Object.fromEntries(left),
      uncertain: [...uncertain, ...mayBeDeleted],
    }
    progress.counts.deletedCount += deleted.length
    await progress.storeOrEndSync({ toClear: this.toClear })
    if (failed.length === 0) return
    this.shownPiece.noteFailedDeletion(failed)
    throw new Error(
      `Couldn't remove ${imageCountText(failed.length)} from ${sync.ids.tvName}. The TV didn't confirm the delete. Try again once the TV is responsive.`,
    )
  }
}
