import type { ArtItemSettings, PhotoFilter } from '../../../../shared/bridge/tv'
import { hostBridge } from '../../../bridge'
import type { WindowTv } from '../../../window/savedTvs'
import { Observable } from '../../../parts/observable'
import { isMyPhotosArtItem, supportsMattesForArtItem } from '../../../../shared/tvArtItemRules'
import { listedMatteIdOf, type TvPiece } from './tvPieces'
import { withMatteForIds, type SettingsByContentId, type TvPieceSettings } from './pieceSettings'
import { FALLBACK_PHOTO_FILTERS } from './photoFilters'

interface ItemSettingsState {
  /** The settings of the pieces in the current scope ("My Photos" or store). The filters and their counts use them. */
  inScope: SettingsByContentId
  inScopeStatus: 'idle' | 'loading' | 'success' | 'error'
  /** The settings of the selected pieces. */
  selected: SettingsByContentId
  photoFilters: readonly PhotoFilter[]
  photoFiltersStatus: 'idle' | 'loading' | 'success'
}

const none: SettingsByContentId = new Map()
const byContentId = (entries: readonly TvPieceSettings[]): SettingsByContentId =>
  new Map(entries.map((entry) => [entry.contentId, entry]))

/** The settings that can be derived from the art list, without another request. */
const listedSettings = (item: TvPiece): ArtItemSettings => ({
  contentId: item.content_id,
  matteId: listedMatteIdOf(item),
  filterId: null,
  filterResolved: false,
  supportsMattes: supportsMattesForArtItem(item),
  isDeletable: isMyPhotosArtItem(item),
  filterError: null,
})

/**
 * The mattes and photo filters of the pieces on one TV. Settings that are known already are requested again only when
 * the user selects a piece: a phone may have changed them.
 */
export class TvArtItemSettings {
  readonly state = new Observable<ItemSettingsState>({
    inScope: none,
    inScopeStatus: 'idle',
    selected: none,
    photoFilters: [],
    photoFiltersStatus: 'idle',
  })
  private cache = new Map<string, TvPieceSettings>()
  /**
   * The content ids of the pieces whose photo filter was requested before, is in the TV's list, or was chosen in
   * Orvella. `requestForScope` skips these pieces.
   */
  private asked = new Set<string>()
  private inScopeRead = 0
  private selectedRead = 0
  private photoFiltersRead: Promise<void> | null = null

  constructor(private readonly tv: WindowTv) {}

  /** Replaces the cached settings of all pieces by those that this list contains. */
  resetToList(items: readonly TvPiece[]): void {
    this.inScopeRead++
    this.cache = new Map()
    this.asked = new Set()
    this.update({ inScope: none, inScopeStatus: 'idle' })
    this.updateFromList(items)
  }

  /** Updates the settings with an art list that was read again. */
  updateFromList(items: readonly TvPiece[]): void {
    for (const item of items) {
      const { content_id: contentId, filter_id: filterId } = item
      const entry = { ...listedSettings(item), ...this.cache.get(contentId), matteId: listedMatteIdOf(item) }
      this.cache.set(contentId, filterId ? { ...entry, filterId, filterResolved: true } : entry)
      if (filterId) this.asked.add(contentId)
    }
    const shown = [...this.state.get().inScope.keys()]
    this.update({ inScope: byContentId(shown.flatMap((id) => this.cache.get(id) ?? [])) })
  }

  /** Fills `inScope` with the settings of exactly these pieces. Requests only settings that aren't known yet. */
  async requestForScope(contentIds: readonly string[]): Promise<void> {
    const pass = ++this.inScopeRead
    if (contentIds.length === 0) {
      this.update({ inScope: none, inScopeStatus: 'idle' })
      return
    }
    const known = () => byContentId(contentIds.flatMap((id) => this.cache.get(id) ?? []))
    const unknown = contentIds.filter((id) => !this.asked.has(id))
    this.update({ inScope: known(), inScopeStatus: unknown.length ? 'loading' : 'success' })
    const photoFilters = this.loadPhotoFilters()
    if (unknown.length === 0) return
    try {
      const [{ items }] = await Promise.all([
        hostBridge.tvArt.getArtItemSettings(this.tv, unknown, { resolveFilterDetails: false }),
        photoFilters,
      ])
      if (pass !== this.inScopeRead) return
      // TVs leave out the photo filter of pieces that have none.
      for (const entry of items) this.cacheWithPhotoFilter({ ...entry, filterId: entry.filterId ?? 'None' })
      this.update({ inScope: known(), inScopeStatus: 'success' })
    } catch (error) {
      if (pass !== this.inScopeRead) return
      console.error('[TvArtLibrary] Failed to load the settings of the library:', error)
      this.update({ inScopeStatus: 'error' })
    }
  }

  /**
   * Makes a running `requestForScope` ignore the answer that it is waiting for. Call this when the filters are hidden,
   * because only they need the answer.
   */
  ignoreRunningRequestForScope(): void {
    this.inScopeRead++
  }

  /**
   * Requests the settings of the selected pieces, even if they are known: a phone may have changed them. If the TV
   * doesn't answer, the known settings stay.
   */
  async requestForSelected(items: readonly TvPiece[]): Promise<void> {
    const read = ++this.selectedRead
    const { selected: known } = this.state.get()
    this.update({
      selected: byContentId(items.map((item) => known.get(item.content_id) ?? listedSettings(item))),
    })
    if (items.length === 0) return
    const contentIds = items.map((item) => item.content_id)
    try {
      const [answer] = await Promise.all([
        hostBridge.tvArt.getArtItemSettings(this.tv, contentIds, { resolveFilterDetails: false }),
        this.loadPhotoFilters(),
      ])
      if (read !== this.selectedRead) return
      this.update({ selected: byContentId(answer.items) })
      const [entry] = answer.items
      if (items.length === 1 && entry && !entry.filterId && !entry.filterError) {
        await this.readFilterDetails(read, entry.contentId)
      }
    } catch (error) {
      if (read !== this.selectedRead) return
      console.error('[TvArtLibrary] Failed to load the settings of the selection:', error)
    }
  }

  /** Records a matte that the TV has accepted, so that the TV isn't asked again. */
  recordMatte(contentIds: readonly string[], matteId: string): void {
    const { inScope, selected } = this.state.get()
    for (const contentId of contentIds)
      this.cache.set(contentId, { ...this.cache.get(contentId), contentId, matteId })
    this.update({
      inScope: withMatteForIds(inScope, contentIds, matteId),
      selected: withMatteForIds(selected, contentIds, matteId),
    })
  }

  /** Records a photo filter that the TV has accepted. `state` shows it only after the next request. */
  cachePhotoFilter(contentIds: readonly string[], filterId: string): void {
    for (const contentId of contentIds)
      this.cacheWithPhotoFilter({ contentId, filterId, filterResolved: true, filterError: null })
  }

  /** Drops the settings of deleted pieces. `inScope` keeps them until `requestForScope` is called. */
  removePieces(contentIds: readonly string[]): void {
    const selected = new Map(this.state.get().selected)
    for (const contentId of contentIds) {
      this.cache.delete(contentId)
      this.asked.delete(contentId)
      selected.delete(contentId)
    }
    this.update({ selected })
  }

  /** Requests the list of photo filters at the first call. Later calls reuse the list. */
  private loadPhotoFilters(): Promise<void> {
    this.photoFiltersRead ??= this.readPhotoFilters()
    return this.photoFiltersRead
  }

  private async readPhotoFilters(): Promise<void> {
    this.update({ photoFiltersStatus: 'loading' })
    const listed = await hostBridge.tvArt.getPhotoFilters(this.tv).catch(() => [])
    const photoFilters = listed.length ? listed : FALLBACK_PHOTO_FILTERS
    this.update({ photoFilters, photoFiltersStatus: 'success' })
  }

  /**
   * Requests the photo filter of a single piece. The TV has to be asked about each piece on its own, which would take
   * too long for many pieces.
   */
  private async readFilterDetails(read: number, contentId: string): Promise<void> {
    try {
      const { items } = await hostBridge.tvArt.getArtItemSettings(this.tv, [contentId], {
        resolveFilterDetails: true,
      })
      const [details] = items
      if (read !== this.selectedRead || !details) return
      const { selected } = this.state.get()
      this.update({
        selected: new Map(selected).set(contentId, { ...selected.get(contentId), ...details }),
      })
    } catch (error) {
      console.warn(`[TvArtLibrary] No details of ${contentId}:`, error)
    }
  }

  private cacheWithPhotoFilter(entry: TvPieceSettings): void {
    this.cache.set(entry.contentId, { ...this.cache.get(entry.contentId), ...entry })
    this.asked.add(entry.contentId)
  }

  private update(change: Partial<ItemSettingsState>): void {
    this.state.set({ ...this.state.get(), ...change })
  }
}
