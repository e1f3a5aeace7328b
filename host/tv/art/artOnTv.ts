import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import type { Lan } from '../../../platform/lan'
import type {
  DeletedArt,
  MatteList,
  PhotoFilter,
  PieceVersions,
  TvAnswer,
  TvArtItem,
} from '../../../shared/bridge/tv'
import { hasCode } from '../../../shared/errorCodes'
import { messageOf } from '../../../shared/messageOf'
import { deletePiecesFromTv, type Deletion } from './deletePiecesFromTv'
import { ArtListCache, type ArtList } from './artListCache'
import type { ArtModeState } from './artModeState'
import { SELECTED_EVENTS, type ArtRequests } from '../connection/messages/artRequests'
import type { NoAnswer } from '../connection/messages/tvMessage'
import { fetchTvJson } from '../fetchTvJson'
import { isObject, stringOrNull, withFieldsAsStrings } from '../../../shared/jsonObject'
import type { TvTimeLimits } from '../timeLimits'
import { findSurelyDeletedPieceIds, isReplaced } from '../../../shared/samePiece'
import { showableCategoryOrNull } from './artCategories'
import { uniqueContentIds } from './artItemFields'
import { createArtListUnavailableError, notConnectedError, pieceGoneError } from '../tvErrors'
import { isTvRefusal } from '../tvRefusals'
import { summarizeArtCapabilities } from './artCapabilities'
import type { ArtInterfaceInfo } from './artInterfaceInfo'

export interface ArtOnTvContext {
  requests: ArtRequests
  artMode: ArtModeState
  /** The TV's address now. Null before the first attempt to connect the TV. */
  tvIp(): string | null
  /** What Orvella has found out about the requests that the TV accepts. */
  artInterface(): ArtInterfaceInfo
  lan: Lan
  limits: TvTimeLimits
  now(): number
}

export interface ArtListOptions {
  /** Reads the list from the TV, even if a list is cached. */
  forceRefresh?: boolean
  /** Accepts a cached list of any age, unless the TV has reported a change by another device since it was read. */
  anyAge?: boolean
  /**
   * Set this if the TV probably has art. A TV that is just waking up may list nothing, so an empty list is then read
   * again after a pause.
   */
  expectsArt?: boolean
  /** Uses only a cached list, or one that is already being read. Without either, the list counts as unreadable. */
  onlyCached?: boolean
}

const ASSUMED_API_VERSION = '2.03'
const LIST_EVENTS = ['get_content_list', 'content_list']
const REST_LIST = '/api/v2/art/list'

/** Reads and changes the art on a TV. */
export class ArtOnTv {
  private readonly list: ArtListCache
  private reading: { changesByOthers: number; result: Promise<ArtList> } | null = null

  constructor(private readonly context: ArtOnTvContext) {
    this.list = new ArtListCache(context.limits.artListFresh, () => context.now())
  }

  /** True if the TV was asked for the version of its art interface, but didn't tell it. */
  get apiVersionAssumed(): boolean {
    return this.context.artInterface().apiVersionAssumed
  }

  /** Which art requests the TV accepts, as far as Orvella has found out. */
  get capabilities() {
    return summarizeArtCapabilities(this.context.artInterface().capabilities)
  }

  /**
   * Returns the version of the TV's art interface, or 2.03 if the TV doesn't tell it. Simultaneous callers share one
   * request, because a screen full of thumbnails needs the version many times at once.
   */
  async getApiVersionOrAssumed(): Promise<string> {
    const known = this.context.artInterface()
    if (known.apiVersion) return known.apiVersion
    known.apiVersionRequest ??= this.askApiVersion(known)
    return known.apiVersionRequest
  }

  private async askApiVersion(known: ArtInterfaceInfo): Promise<string> {
    const version = await this.context.requests
      .ask('api_version', {}, ['api_version', 'get_api_version'])
      .then((answer) => stringOrNull(answer?.version))
      .catch((error: unknown) => {
        // A TV that refuses this request will always refuse it, so the assumed version is stored. A TV that hasn't
        // answered is asked again the next time.
        if (isTvRefusal(error)) known.apiVersion = ASSUMED_API_VERSION
      })
    known.apiVersionRequest = null
    known.apiVersionAssumed = !version
    if (version) known.apiVersion = version
    return version || ASSUMED_API_VERSION
  }

  /** Like `getArtListOrThrow`, but an empty list can also mean that the list can't be read. */
  async getArtListOrEmpty(options: ArtListOptions = {}): Promise<TvArtItem[]> {
    return this.readList(options, false).then(
      ({ items }) => items,
      () => [],
    )
  }

  /**
   * Returns the pieces on the TV. A piece is listed once for each of its categories; `uniqueTvArt` removes duplicates.
   * Throws an error with the code ART_LIST_UNAVAILABLE if the list can't be read.
   */
  async getArtListOrThrow(options: ArtListOptions = {}): Promise<TvArtItem[]> {
    try {
      const { items } = await this.readList(options, true)
      if (items.length > 0 || !options.expectsArt) return items
      await pause(this.context.limits.emptyArtList)
      return (await this.readList({ ...options, forceRefresh: true }, true)).items
    } catch (error) {
      if (hasCode(error, 'ART_LIST_UNAVAILABLE')) throw error
      throw createArtListUnavailableError(messageOf(error))
    }
  }

  /** Returns what the TV says about a piece. Null if it says nothing, even if it has the piece. */
  async tryToReadPieceDetails(contentId: string): Promise<TvArtItem | null> {
    if (!contentId) return null
    const rest = (field: string) =>
      this.fetchList(`${REST_LIST}?${field}=${encodeURIComponent(contentId)}`, this.context.limits.answer)
    const ask = (fields: Record<string, unknown>) =>
      this.context.requests.ask('get_content_list', fields, LIST_EVENTS)
    const attempts = [
      () => rest('content_id'),
      () => rest('contentId'),
      () => ask({ content_id: contentId }),
      () => ask({ content_id_list: [{ content_id: contentId }] }),
    ]
    for (const attempt of attempts) {
      const payload = await attempt().catch(() => null)
      const details = findArtContentDetailInPayload(payload, contentId)
      if (details) return details
    }
    return null
  }

  /** Asks which piece the TV shows in Art Mode. The TV may be showing a programme instead. */
  getSelectedPiece(): Promise<TvAnswer | NoAnswer> {
    return this.context.requests.ask('get_current_artwork', {}, ['current_artwork', 'get_current_artwork'])
  }

  /**
   * Selects the piece that the TV shows in Art Mode. If `show` is true, Art Mode begins at once, even during a
   * programme. Throws if the TV has given the piece's id to another piece since `version`.
   *
   * TVs accept only a few categories in this request. Any other category is left out, and the TV still finds the piece.
   */
  async selectImage(
    contentId: string,
    categoryId?: string | null,
    show = true,
    version?: string | null,
  ): Promise<TvAnswer | NoAnswer> {
    if (version) await this.assertNotReplaced(contentId, version)
    const fields = { category_id: showableCategoryOrNull(categoryId), content_id: contentId }
    const sent = show ? { ...fields, show } : fields
    const answer = await this.context.requests.ask('select_image', sent, SELECTED_EVENTS)
    // Some TVs don't report that they are in Art Mode after they have woken up.
    if (answer && show) this.context.artMode.noteReportedValue('on')
    return answer
  }

  /**
   * Deletes a piece. Throws if it is still on the TV afterwards, or if the TV had given its id to another piece before.
   */
  async deleteArtOrThrow(contentId: string, version?: string | null): Promise<TvAnswer | NoAnswer> {
    if (
      version &&
      findSurelyDeletedPieceIds(await this.readFreshList(), [contentId], { [contentId]: version }).length > 0
    ) {
      throw pieceGoneError()
    }
    const { answer, failed } = await this.delete([contentId], this.context.limits.answer)
    if (failed.length > 0) throw new Error('The TV has not deleted this piece. Try again.')
    return answer
  }

  /** Deletes those of the given pieces that are still on the TV, and returns what has become of each. */
  async deleteArtList(contentIds: readonly string[], versions?: PieceVersions): Promise<DeletedArt> {
    if (!contentIds?.length) return { deleted: [], failed: [] }
    const gone = versions ? findSurelyDeletedPieceIds(await this.readFreshList(), contentIds, versions) : []
    const there = contentIds.filter((id) => !gone.includes(id))
    const { artList, deletionPerPiece } = this.context.limits
    const { deleted, failed } =
      there.length > 0
        ? await this.delete(there, Math.max(artList, there.length * deletionPerPiece))
        : { deleted: [], failed: [] }
    return gone.length > 0 ? { deleted, failed, gone } : { deleted, failed }
  }

  /** The lists are empty if the TV doesn't answer. Rejects if it refuses the request or isn't connected. */
  async getMatteList(contentId: string): Promise<MatteList> {
    const events = ['matte_list', 'get_matte_list']
    const fields = { content_id: contentId }
    const answer = await this.context.requests.ask('get_matte_list', fields, events, undefined, randomUUID())
    return {
      matteTypes: parseListFieldOrEmpty(answer?.matte_type_list) as MatteList['matteTypes'],
      matteColors: parseListFieldOrEmpty(answer?.matte_color_list) as MatteList['matteColors'],
    }
  }

  /** If the piece is on screen, the TV draws the new matte only when the piece is shown again. */
  async changeMatte(
    contentId: string,
    matteId: string,
    version?: string | null,
  ): Promise<TvAnswer | NoAnswer> {
    if (version) await this.assertNotReplaced(contentId, version)
    const fields = { content_id: contentId, matte_id: matteId }
    const answer = await this.context.requests.ask('change_matte', fields, ['change_matte', 'matte_changed'])
    this.list.update(contentId, { matte_id: matteId, portrait_matte_id: matteId })
    return answer
  }

  /** Returns an empty list if the TV doesn't answer. Rejects if it refuses the request or isn't connected. */
  async getPhotoFilterList(): Promise<PhotoFilter[]> {
    const events = ['photo_filter_list', 'get_photo_filter_list']
    const answer = await this.context.requests.ask('get_photo_filter_list', {}, events)
    return parseListFieldOrEmpty(answer?.filter_list) as PhotoFilter[]
  }

  /** If the piece is on screen, the TV draws the new filter only when the piece is shown again. */
  async setPhotoFilter(
    contentId: string,
    filterId: string,
    version?: string | null,
  ): Promise<TvAnswer | NoAnswer> {
    if (version) await this.assertNotReplaced(contentId, version)
    const fields = { content_id: contentId, filter_id: filterId }
    const events = ['set_photo_filter', 'photo_filter_changed']
    const id = randomUUID()
    const answer = await this.context.requests.ask('set_photo_filter', fields, events, undefined, id)
    this.list.update(contentId, { filter_id: filterId })
    return answer
  }

  /** Adds a piece to the cached list, after this computer has sent it to the TV. */
  addCachedArtListItem(item: TvArtItem): void {
    if (item.content_id) this.list.add(item)
  }

  /**
   * Call this when another device has added or deleted pieces. Call it also when the connection closes, because the TV
   * can't report such changes then.
   */
  noteChangeByOthers(): void {
    this.list.changesByOthers++
  }

  private async delete(contentIds: readonly string[], timeoutMs: number): Promise<Deletion> {
    const { requests } = this.context
    const deletion = await deletePiecesFromTv(requests, contentIds, timeoutMs, () => this.readFreshList())
    this.list.remove(deletion.deleted)
    return deletion
  }

  private readFreshList(): Promise<TvArtItem[]> {
    return this.getArtListOrThrow({ forceRefresh: true })
  }

  /**
   * Throws if the TV has given this id to another piece. Doesn't throw if the TV's list can't be read, so call this
   * only before requests that do little harm to a wrong piece, such as showing it.
   */
  private async assertNotReplaced(contentId: string, version: string): Promise<void> {
    for (const options of [{ anyAge: true }, { forceRefresh: true }]) {
      if (!isReplaced({ contentId, version }, await this.getArtListOrEmpty(options))) return
    }
    throw pieceGoneError()
  }

  private async readList(options: ArtListOptions, mustBeReadable: boolean): Promise<ArtList> {
    const { changesByOthers } = this.list
    const serves = (list: ArtList) => list.readable || !mustBeReadable
    if (!options.forceRefresh) {
      const cached = options.anyAge
        ? this.list.lastUnlessChangedByOthers()
        : this.list.freshUnlessChangedByOthers()
      if (cached && serves(cached)) return cached
      if (this.reading?.changesByOthers === changesByOthers) {
        const shared = await this.reading.result
        return serves(shared) ? shared : this.readList(options, mustBeReadable)
      }
    }
    if (options.onlyCached) throw createArtListUnavailableError('No list is cached')
    const result = this.readListFromTv(mustBeReadable)
    const mine = { changesByOthers, result }
    this.reading = mine
    try {
      return await result
    } finally {
      if (this.reading === mine) this.reading = null
    }
  }

  private async readListFromTv(mustBeReadable: boolean): Promise<ArtList> {
    const { changesByOthers } = this.list
    const accept = (payload: unknown): ArtList | null => {
      const list = parseArtList(payload)
      if (mustBeReadable && !list.readable) return null
      this.list.storeReadList(list, changesByOthers)
      return list
    }
    const { artList: timeoutMs } = this.context.limits
    const body = await this.fetchList(REST_LIST, timeoutMs).catch((error: unknown) => {
      console.log(`[Simple] No art list over HTTP from ${this.context.tvIp()}: ${messageOf(error)}`)
    })
    const list = body == null ? null : accept(body)
    if (list) return list
    const answer = await this.context.requests.ask(
      'get_content_list',
      { category: null },
      LIST_EVENTS,
      timeoutMs,
    )
    const answered = answer?.content_list ? accept(answer) : null
    if (!answered) throw createArtListUnavailableError('The TV did not answer the art list request')
    return answered
  }

  private async fetchList(apiPath: string, timeoutMs: number): Promise<unknown> {
    const tvIp = this.context.tvIp()
    if (!tvIp) throw notConnectedError()
    const { status, data } = await fetchTvJson(this.context.lan, tvIp, apiPath, { timeoutMs })
    // If the TV has got a new address meanwhile, another TV may have answered at the old one.
    if (this.context.tvIp() !== tvIp) throw notConnectedError()
    return status === 200 ? data : null
  }
}

export function parseArtList(payload: unknown): ArtList {
  const field = isObject(payload) ? payload.content_list || payload.data : null
  const list = parseListField(field)
  const items = (list ?? []).filter(isObject) as unknown as TvArtItem[]
  return {
    items: items.map((item) => withFieldsAsStrings(item, ['content_id', 'category_id', 'image_date'])),
    readable: list !== null,
  }
}

function findArtContentDetailInPayload(payload: unknown, contentId: string): TvArtItem | null {
  if (isObject(payload) && payload.content_id === contentId) return payload as TvArtItem
  const { items } = parseArtList(payload)
  return items.find((item) => item.content_id === contentId) ?? null
}

const parseListFieldOrEmpty = (field: unknown): unknown[] => parseListField(field) ?? []

/** The ids of the pieces that a TV's message reports as added or deleted. */
export function reportedPieceIds({ content_id: contentId, content_id_list: list }: TvAnswer): string[] {
  const { items } = parseArtList({ content_list: list })
  return uniqueContentIds([stringOrNull(contentId), ...items.map((item) => item.content_id)])
}

/** Reads a list in a TV's message, which is an array or JSON text. Null if it is neither. */
function parseListField(field: unknown): unknown[] | null {
  try {
    const value: unknown = typeof field === 'string' ? JSON.parse(field) : field
    return Array.isArray(value) ? value : null
  } catch {
    return null
  }
}
