import toast from 'react-hot-toast'
import type { BulkArtChangeResult, PieceVersions } from '../../../shared/bridge/tv'
import { hasCode, isTvOutOfReach, PIECE_GONE_MESSAGE } from '../../../shared/errorCodes'
import { isMyPhotosArtItem, supportsMattesForArtItem } from '../../../shared/tvArtItemRules'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'
import { Observable } from '../../parts/observable'
import { showPieceOnConnectedTv } from '../showPieceOnConnectedTv'
import { runTvArtChange } from '../tvArtChangeUnderWay'
import type { TvArt } from './tvArt'
import { getTvArtDisplayTitle } from './pieces/tvArtTexts'
import type { TvPiece } from './pieces/tvPieces'

interface RunningActions {
  isDeleting: boolean
  isApplyingMatte: boolean
  isApplyingFilter: boolean
  /** The content id of the piece that the TV is being told to show. */
  showing: string | null
}

const itemCountText = (count: number) => `${count} item${count === 1 ? '' : 's'}`
const logError = (what: string, error: unknown) => console.error(`[TvArtLibrary] ${what}:`, error)

/** What the user can do with the pieces on a TV's screen. Messages tell the user the result. */
export class TvArtActions {
  readonly running = new Observable<RunningActions>({
    isDeleting: false,
    isApplyingMatte: false,
    isApplyingFilter: false,
    showing: null,
  })

  constructor(
    private readonly tv: WindowTv,
    private readonly art: TvArt,
  ) {}

  /** Lets the TV show a piece. Ignored while another call is running. */
  async show(item: TvPiece): Promise<void> {
    if (this.running.get().showing !== null) return
    this.update({ showing: item.content_id })
    try {
      await this.showOnTv(item)
      toast.success('Artwork selected on the TV.')
    } catch (error) {
      logError('Failed to show a piece', error)
      if (hasCode(error, 'PIECE_GONE')) this.tellPieceIsGoneAndRefresh()
      else toast.error('Failed to display the selected artwork.')
    }
    this.update({ showing: null })
  }

  /** Asks the user to confirm, then deletes the pieces. Art from Samsung's store can't be deleted and is skipped. */
  async deleteMyPhotosIfConfirmed(pieces: readonly TvPiece[]): Promise<void> {
    const chosen = pieces.filter(isMyPhotosArtItem)
    if (chosen.length === 0) return
    try {
      const removedSince = this.art.trackRemovals()
      if (!(await confirmDeletion(chosen.length))) return
      // While the user was being asked, a phone may have replaced pieces by others with the same ids. The host
      // recognises them by their dates, but some TVs list no dates. So pieces that were removed in the meantime are
      // skipped.
      const removed = removedSince()
      const own = chosen.filter(({ id }) => !removed.has(id))
      if (own.length < chosen.length) this.tellPieceIsGoneAndRefresh()
      if (own.length === 0) return
      const contentIds = own.map((item) => item.content_id)
      this.update({ isDeleting: true })
      const { deleted, gone = [] } = await runTvArtChange(() =>
        hostBridge.tvArt.deleteArtList(this.tv, contentIds, ...datesOf(own)),
      )
      if (deleted.length > 0) {
        this.art.removeFromScreen(deleted.map((id) => ({ id })))
        this.art.deselect(pieces)
        toast.success(`Deleted ${itemCountText(deleted.length)} from the TV.`)
      }
      if (deleted.length + gone.length < contentIds.length) {
        toast.error('Failed to delete the selected TV art.')
      }
      if (gone.length > 0) this.tellPieceIsGoneAndRefresh()
    } catch (error) {
      logError('Failed to delete art', error)
      toast.error('Failed to delete the selected TV art.')
    }
    this.update({ isDeleting: false })
  }

  /** Skips pieces that don't support mattes. */
  async applyMatteToSelected(typeId: string, colorId: string | null): Promise<void> {
    const matteId = typeId !== 'none' && colorId ? `${typeId}_${colorId}` : typeId
    this.update({ isApplyingMatte: true })
    await this.changeSelected('mat', {
      accepts: supportsMattesForArtItem,
      change: (contentIds, dates) => hostBridge.tvArt.applyMatteBulk(this.tv, contentIds, matteId, ...dates),
      changed: (contentIds) => this.art.recordMatte(contentIds, matteId),
    })
    this.update({ isApplyingMatte: false })
  }

  async applyFilterToSelected(filterId: string): Promise<void> {
    if (!filterId) return
    this.update({ isApplyingFilter: true })
    await this.changeSelected('filter', {
      change: (contentIds, dates) =>
        hostBridge.tvArt.applyFilterBulk(this.tv, contentIds, filterId, ...dates),
      changed: (contentIds) => this.art.itemSettings.cachePhotoFilter(contentIds, filterId),
    })
    this.update({ isApplyingFilter: false })
  }

  private async changeSelected(
    what: 'mat' | 'filter',
    steps: {
      /** Whether a piece supports the change. Other pieces are skipped. If missing, all pieces are changed. */
      accepts?(item: TvPiece): boolean
      change(contentIds: string[], dates: ReturnType<typeof datesOf>): Promise<BulkArtChangeResult>
      changed(contentIds: string[]): void
    },
  ): Promise<void> {
    try {
      const selected = this.art.selected.filter(steps.accepts ?? (() => true))
      const contentIds = selected.map((item) => item.content_id)
      const result = await runTvArtChange(() => steps.change(contentIds, datesOf(selected)))
      if (result.updatedContentIds.length > 0) {
        steps.changed(result.updatedContentIds)
        toast.success(`Updated the ${what} on ${itemCountText(result.updatedContentIds.length)}.`)
      }
      if (result.failed.some((item) => hasCode(item, 'PIECE_GONE'))) return this.tellPieceIsGoneAndRefresh()
      if (result.failed.length > 0) toast.error(describeFailures(what, result.failed))
      await this.art.itemSettings.requestForSelected(this.art.selected)
    } catch (error) {
      logError(`Failed to apply the ${what}`, error)
      toast.error(`Failed to apply the selected ${what}.`)
    }
  }

  private async showOnTv(item: TvPiece): Promise<void> {
    const { content_id, category_id = null, image_date: version } = item
    if (!content_id) throw new Error('Missing content_id')
    await showPieceOnConnectedTv(this.tv, { contentId: content_id, categoryId: category_id, version })
    const title = getTvArtDisplayTitle(item)
    this.art.recordCurrentArt({
      content_id,
      category_id,
      title,
      display_title: title,
      display_source: item.display_source ?? null,
      display_label_source: item.display_label_source ?? null,
    })
  }

  private tellPieceIsGoneAndRefresh(): void {
    toast.error(PIECE_GONE_MESSAGE)
    void this.art.refreshList()
  }

  private update(change: Partial<RunningActions>): void {
    this.running.set({ ...this.running.get(), ...change })
  }
}

function describeFailures(what: 'mat' | 'filter', failed: BulkArtChangeResult['failed']): string {
  const unreached = failed.filter(isTvOutOfReach).length
  if (unreached > 0)
    return `The TV doesn't answer. The ${what} wasn't updated on ${itemCountText(unreached)}.`
  const refused = failed.filter((item) => hasCode(item, 'TV_REFUSED')).length
  if (refused > 0) return `The TV doesn't accept this ${what} on ${itemCountText(refused)}. Try another one.`
  return failed[0]?.message || 'Some items could not be updated.'
}

/**
 * The last argument of requests that change pieces: the dates of the pieces by content id. If the TV lists no dates,
 * returns an empty array, so that the argument is left out.
 */
function datesOf(pieces: readonly TvPiece[]): [versions?: PieceVersions] {
  const dated = pieces.filter(({ image_date }) => image_date)
  return dated.length > 0
    ? [Object.fromEntries(dated.map(({ content_id, image_date }) => [content_id, image_date]))]
    : []
}

const confirmDeletion = (count: number) =>
  hostBridge.dialog.confirm({
    title: 'Delete Selected Art',
    message: `Delete ${count} image${count === 1 ? '' : 's'}?`,
    detail: `${count === 1 ? 'This uploaded photo' : 'These uploaded photos'} will be permanently removed from the TV.`,
    buttons: ['Cancel', 'Delete'],
    defaultId: 1,
    cancelId: 0,
  })
