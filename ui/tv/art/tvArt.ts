import type { CurrentArtChange, LabelledTvArtItem, TvArtItem } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'
import { isSamePiece, pieceIdentityOf } from '../../../shared/samePiece'
import { tvKeyOf } from '../../../shared/tvKeys'
import type { WindowTv } from '../../window/savedTvs'
import { Observable } from '../../parts/observable'
import {
  DEFAULT_TV_ART_FILTERS,
  piecesInScope,
  type TvArtFilters,
  type TvArtScope,
} from './pieces/tvArtFilters'
import { isMyPhotosArtItem } from '../../../shared/tvArtItemRules'
import { listedMatteIdOf, type TvPiece } from './pieces/tvPieces'
import { TvArtItemSettings } from './pieces/tvArtItemSettings'
import { TvArtThumbnails } from './pieces/tvArtThumbnails'

type CurrentArt = Pick<TvArtItem, 'content_id' | 'category_id'> & Record<string, unknown>

interface TvArtState {
  artList: readonly TvPiece[]
  currentArt: CurrentArt | null
  scope: TvArtScope
  filters: TvArtFilters
  isLoading: boolean
  /** True if the last attempt to read the TV's list has failed. `artList` then still contains the previous list. */
  isUnreadable: boolean
}

const settingsDelayMs = 250
/**
 * TVs can report a new piece some seconds before their list contains it. So the list is read once more, this long after
 * the last report.
 */
const lateListDelayMs = 10_000

const logError = (what: string, error: unknown) => console.error(`[TvArtLibrary] ${what}:`, error)

/**
 * The art on one TV, as its screen shows it. It is updated when the TV's own list changes. Each TV's screen creates its
 * own instance.
 */
export class TvArt {
  readonly thumbnails: TvArtThumbnails
  readonly itemSettings: TvArtItemSettings
  readonly state = new Observable<TvArtState>({
    artList: [],
    currentArt: null,
    scope: 'my_photos',
    filters: DEFAULT_TV_ART_FILTERS,
    isLoading: true,
    isUnreadable: false,
  })
  private isUsable = false
  /** The selected pieces, with the details that they had when they were selected. */
  private selection: readonly TvPiece[] = []
  private settleTimer: number | undefined
  private lateListTimer: number | undefined
  /** The answer to a request for the list is ignored if this number has increased since the request. */
  private listRead = 0
  private currentArtRead = 0
  /** True if the art may have changed since the list was last requested. */
  private isOutdated = false
  /**
   * The value of `listRead` at the start of the last run of `refreshList`. Null once this run has finished. While both
   * numbers are equal, another call starts no second run, but makes this one read the list once more.
   */
  private refreshing: number | null = null
  /**
   * The content ids of the pieces that `removeFromScreen` has removed, oldest first, so that `trackRemovals` can tell
   * which of them were removed since a certain moment.
   */
  private readonly removed: string[] = []

  constructor(
    private readonly tv: WindowTv,
    private readonly onDeselect: (contentIds: readonly string[]) => void,
  ) {
    this.thumbnails = new TvArtThumbnails(tv)
    this.itemSettings = new TvArtItemSettings(tv)
  }

  /** Keeps the state up to date with the art on the TV, until the returned function is called. */
  listenForChanges(): () => void {
    const stops = [
      hostBridge.tvArt.onCurrentArtChange((change) => this.showChangedCurrentArt(change)),
      hostBridge.tvArt.onThumbnailReplaced(({ tvKey, contentId }) => {
        if (tvKey === tvKeyOf(this.tv)) this.thumbnails.refetchIfRequested(contentId)
      }),
      hostBridge.walls.onArtChanged(({ tvKey, pieces }) => {
        if (!this.isUsable || tvKey !== tvKeyOf(this.tv)) return
        if (pieces) this.removeChangedPiecesAndRefresh(pieces)
        this.readCurrentArtUnlessHidden()
      }),
      () => document.removeEventListener('visibilitychange', this.readCurrentArtUnlessHidden),
    ]
    document.addEventListener('visibilitychange', this.readCurrentArtUnlessHidden)
    return () => {
      for (const stop of stops) stop()
      this.reloadAllOrPause(false)
      window.clearTimeout(this.settleTimer)
      window.clearTimeout(this.lateListTimer)
    }
  }

  /**
   * Loads all art again if the TV can be used, because a phone may have changed the art in the meantime. Otherwise,
   * requests nothing until the next call. Call this when the connection to the TV becomes ready, and when it is lost.
   */
  reloadAllOrPause(isUsable: boolean): void {
    this.isUsable = isUsable
    if (isUsable) {
      void this.reloadAll()
      return
    }
    this.listRead++
    this.currentArtRead++
    this.thumbnails.pause()
    // Deselects pieces without a date. While there is no connection, a phone may replace a piece by another one with
    // the same id, and only a date would show this.
    this.deselect(this.selection.filter(({ image_date }) => !image_date))
    this.update({ currentArt: null, isLoading: false })
  }

  /**
   * Reads the TV's list again and shows it. Pieces that are still on the TV keep their places. If the list is being
   * read already, that run reads it once more, and this call returns at once. Does nothing without a connection.
   */
  async refreshList(): Promise<void> {
    this.isOutdated = true
    const read = this.listRead
    if (!this.isUsable || this.state.get().isLoading || this.refreshing === read) return
    this.refreshing = read
    while (this.isOutdated && read === this.listRead) {
      this.isOutdated = false
      const removedSince = this.trackRemovals()
      const listed = await this.readList()
      if (read !== this.listRead) return
      // The list may still contain pieces that were removed while it was being read.
      const removed = removedSince()
      if (removed.size > 0) this.isOutdated = true
      if (listed) this.showLatestList(listed.filter(({ id }) => !removed.has(id)))
    }
    this.refreshing = null
  }

  /**
   * Reads the TV's list and its current piece. Meanwhile, `isLoading` is true. Unlike `refreshList`, first forgets all
   * thumbnails.
   */
  async reloadAll(): Promise<void> {
    const read = ++this.listRead
    this.isOutdated = false
    this.update({ isLoading: true })
    this.thumbnails.clearAndPause()
    const readingCurrentArt = this.readCurrentArt({ clearOnError: true })
    const artList = await this.readList()
    if (read !== this.listRead) return
    if (artList) {
      const latest = new Map(artList.map((item) => [item.id, item]))
      this.deselect(this.selection.filter((item) => !isStillListed(item, latest)))
      this.itemSettings.resetToList(artList)
      this.update({ artList, isUnreadable: false })
      this.requestSettingsSoon()
    }
    void this.thumbnails.resumeAndShowCached(this.state.get().artList)
    await readingCurrentArt
    if (read !== this.listRead) return
    this.update({ isLoading: false })
    if (this.isOutdated) void this.refreshList()
  }

  setSelectionAndRequestSettings(selection: readonly TvPiece[]): void {
    this.selection = selection
    void this.itemSettings.requestForSelected(this.selected)
    this.requestSettingsSoon()
  }

  setScopeAndDeselectAll(scope: TvArtScope): void {
    this.deselect(this.selection)
    this.update({ scope })
    this.requestSettingsSoon()
  }

  setFilters(filters: TvArtFilters): void {
    if (filters !== this.state.get().filters) this.update({ filters })
  }

  resetFiltersScopeAndSelection(): void {
    this.setFilters(DEFAULT_TV_ART_FILTERS)
    this.setScopeAndDeselectAll('my_photos')
  }

  get selected(): TvPiece[] {
    return withLatestDetailsIfListed(this.selection, this.state.get().artList)
  }

  /** Call this after the TV has changed the matte of these pieces. */
  recordMatte(contentIds: readonly string[], matteId: string): void {
    const changed = new Set(contentIds)
    const artList = this.state
      .get()
      .artList.map((item) =>
        changed.has(item.content_id) ? { ...item, matte_id: matteId, portrait_matte_id: matteId } : item,
      )
    this.update({ artList })
    this.itemSettings.recordMatte(contentIds, matteId)
    this.requestSettingsSoon()
  }

  /**
   * Called with the ids of added or deleted pieces. Removes all listed pieces with these ids, because an added piece
   * may have the id of a deleted one.
   */
  private removeChangedPiecesAndRefresh(contentIds: readonly string[]): void {
    this.removeFromScreen(this.state.get().artList.filter(({ id }) => contentIds.includes(id)))
    void this.refreshList()
    window.clearTimeout(this.lateListTimer)
    this.lateListTimer = window.setTimeout(() => void this.refreshList(), lateListDelayMs)
  }

  /** Shows a list that was read again. Pieces that are still on the TV keep their places. */
  private showLatestList(listed: readonly TvPiece[]): void {
    const latest = new Map(listed.map((item) => [item.id, item]))
    this.removeFromScreen(this.state.get().artList.filter((item) => !isStillListed(item, latest)))
    const artList = this.state.get().artList.map(({ id }) => latest.get(id)!)
    this.itemSettings.updateFromList(listed)
    this.update({ artList, isUnreadable: false })
    this.addPieces(listed)
    this.requestSettingsSoon()
    if (this.selection.length > 0) void this.itemSettings.requestForSelected(this.selected)
  }

  /** Removes pieces from the screen, not from the TV. */
  removeFromScreen(pieces: readonly Pick<TvPiece, 'id'>[]): void {
    if (pieces.length === 0) return
    const contentIds = pieces.map(({ id }) => id)
    const gone = new Set(contentIds)
    const { artList, currentArt } = this.state.get()
    this.removed.push(...contentIds)
    this.thumbnails.removePieces(contentIds)
    this.itemSettings.removePieces(contentIds)
    this.update({ artList: artList.filter(({ id }) => !gone.has(id)) })
    if (currentArt && gone.has(currentArt.content_id)) this.recordCurrentArt(null)
    this.deselect(pieces)
    this.requestSettingsSoon()
  }

  /** Returns a function that says which pieces `removeFromScreen` has removed since `trackRemovals` was called. */
  trackRemovals(): () => ReadonlySet<string> {
    const { length } = this.removed
    return () => new Set(this.removed.slice(length))
  }

  deselect(pieces: readonly Pick<TvPiece, 'id'>[]): void {
    const ids = new Set(pieces.map(({ id }) => id))
    const selected = this.selection.filter(({ id }) => ids.has(id))
    if (selected.length > 0) this.onDeselect(selected.map(({ id }) => id))
  }

  /** The TV's list, or null if it can't be read. */
  private async readList(): Promise<TvPiece[] | null> {
    const listed = await hostBridge.tvArt.getArtList(this.tv).catch((error: unknown) => {
      logError('Failed to read the art list', error)
      this.update({ isUnreadable: true })
      return null
    })
    return listed && withoutRepetitions(listed)
  }

  /**
   * Reads what the TV shows now. Also reads its list if the last attempt has failed, or if the list was empty, because
   * a TV that is just waking up may list nothing. While nobody sees the window, the TV isn't asked. This is called
   * again when the window is visible.
   */
  private readonly readCurrentArtUnlessHidden = (): void => {
    if (!this.isUsable || document.hidden) return
    const { isUnreadable, artList } = this.state.get()
    if (isUnreadable || artList.length === 0) void this.refreshList()
    void this.readCurrentArt()
  }

  private async readCurrentArt({ clearOnError = false } = {}): Promise<void> {
    if (!this.isUsable) return
    const read = ++this.currentArtRead
    try {
      const currentArt = (await hostBridge.tvArt.getCurrentArt(this.tv)) as CurrentArt | null
      if (read !== this.currentArtRead) return
      this.update({ currentArt })
      if (currentArt) this.recordMatteOfCurrentArt(currentArt)
    } catch (error) {
      if (read !== this.currentArtRead) return
      logError('Failed to read the current art', error)
      if (clearOnError) this.update({ currentArt: null })
    }
  }

  /** The user may have changed the matte with the remote control or another device, which TVs don't report. */
  private recordMatteOfCurrentArt({ content_id, matte_id }: CurrentArt): void {
    const listed = this.state.get().artList.find((item) => item.content_id === content_id)
    if (listed && typeof matte_id === 'string' && matte_id && matte_id !== listedMatteIdOf(listed))
      this.recordMatte([content_id], matte_id)
  }

  private showChangedCurrentArt({ tvIp, currentArt }: CurrentArtChange): void {
    if (!this.isUsable || tvIp !== this.tv.ip) return
    if (currentArt === undefined) void this.readCurrentArt()
    else if (currentArt && !this.state.get().isLoading && !this.isListed(currentArt)) {
      void this.showNewPiece(currentArt)
    } else this.recordCurrentArt(currentArt)
  }

  private isListed({ content_id }: Pick<TvArtItem, 'content_id'>): boolean {
    return this.state.get().artList.some((item) => item.content_id === content_id)
  }

  /**
   * Called when the TV shows a piece that isn't in the list yet. Requests the piece's details, because the TV's event
   * contains only a few.
   */
  private async showNewPiece(told: CurrentArt): Promise<void> {
    const read = ++this.currentArtRead
    const answer = await hostBridge.tvArt.getCurrentArt(this.tv).catch(() => null)
    if (read !== this.currentArtRead) return
    const piece = answer?.content_id === told.content_id ? (answer as LabelledTvArtItem) : null
    if (piece && isMyPhotosArtItem(piece)) this.addPieces([{ ...piece, id: piece.content_id }])
    this.recordCurrentArt(piece ?? told)
  }

  private addPieces(pieces: readonly TvPiece[]): void {
    const listed = new Set(this.state.get().artList.map(({ id }) => id))
    const added = pieces.filter(({ id }) => !listed.has(id))
    if (added.length === 0) return
    for (const piece of added) this.thumbnails.addPiece(piece)
    this.update({ artList: [...this.state.get().artList, ...added] })
    this.requestSettingsSoon()
  }

  /**
   * Sets the current piece. Answers to earlier requests are then ignored, because they may contain the previous piece.
   */
  recordCurrentArt(currentArt: CurrentArt | null): void {
    this.currentArtRead++
    this.update({ currentArt })
  }

  /**
   * Requests the settings of the pieces in the chosen list ("My Photos" or store) after a short pause. While pieces are
   * selected, nothing is requested: the filters, which need these settings, are hidden then.
   */
  private requestSettingsSoon(): void {
    window.clearTimeout(this.settleTimer)
    if (this.selection.length > 0 || !this.isUsable) {
      this.itemSettings.ignoreRunningRequestForScope()
      return
    }
    this.settleTimer = window.setTimeout(() => {
      const { artList, scope } = this.state.get()
      void this.itemSettings.requestForScope(piecesInScope(artList, scope).map((item) => item.content_id))
    }, settingsDelayMs)
  }

  private update(change: Partial<TvArtState>): void {
    this.state.set({ ...this.state.get(), ...change })
  }
}

/** The selected pieces with their latest details. A piece that is no longer on the TV keeps the details it had. */
export function withLatestDetailsIfListed(
  selected: readonly TvPiece[],
  artList: readonly TvPiece[],
): TvPiece[] {
  if (selected.length === 0) return []
  const listed = new Map(artList.map((item) => [item.content_id, item]))
  return selected.map((item) => listed.get(item.content_id) ?? item)
}

function isStillListed(piece: TvPiece, latest: ReadonlyMap<string, TvPiece>): boolean {
  const listed = latest.get(piece.id)
  return listed !== undefined && isSamePiece(pieceIdentityOf(piece), pieceIdentityOf(listed))
}

/** A TV lists a piece once for each of its categories, so duplicates are removed. */
function withoutRepetitions(listed: readonly LabelledTvArtItem[]): TvPiece[] {
  const byId = new Map<string, TvPiece>()
  for (const item of listed) {
    if (!byId.has(item.content_id)) byId.set(item.content_id, { ...item, id: item.content_id })
  }
  return [...byId.values()]
}
