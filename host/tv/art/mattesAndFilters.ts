import type {
  ArtItemSettings,
  BulkArtChangeResult,
  PieceVersions,
  TvAnswer,
  TvArtItem,
} from '../../../shared/bridge/tv'
import { isTvOutOfReach, type ErrorCode } from '../../../shared/errorCodes'
import { isObject } from '../../../shared/jsonObject'
import { messageOf } from '../../../shared/messageOf'
import { isMyPhotosArtItem, supportsMattesForArtItem } from '../../../shared/tvArtItemRules'
import { filterIdOrNullIfUnknown, matteIdOrNone, normalizeContentIds } from './artItemFields'
import { isInArtMode } from './isInArtMode'
import { isReplaced } from '../../../shared/samePiece'
import type { TvConnection } from '../connection/tvConnection'

export type MattesAndFiltersConnection = Pick<TvConnection, 'art' | 'settings' | 'throwIfUnansweredAndGone'>

export interface FilterOptions {
  /** If true, asks the TV for the filter of each piece whose filter isn't in the art list. */
  resolveFilterDetails?: boolean
}

const NO_LONGER_AVAILABLE = 'This art item is no longer available on the connected TV.'
const NO_MATTES = 'This art item does not support mattes.'

/**
 * Reads and changes the mattes and photo filters of several pieces on one TV. It changes one piece at a time, so that
 * the TV isn't overloaded.
 */
export class TvMattesAndFilters {
  constructor(private readonly getTvConnection: () => MattesAndFiltersConnection | null) {}

  /** Returns an entry for each id. If a piece is no longer on the TV, its entry says so in `filterError`. */
  async readMattesAndFilters(contentIds: unknown, options: FilterOptions = {}) {
    const ids = normalizeContentIds(contentIds)
    if (ids.length === 0) return { items: [] }
    const connection = this.getConnectionOrThrow()
    const [list, currentArt] = await Promise.all([
      connection.art.getArtListOrThrow(),
      options.resolveFilterDetails === true ? readCurrentArt(connection) : null,
    ])
    const byId = new Map(list.map((item) => [item.content_id, item]))
    const items: ArtItemSettings[] = []
    for (const contentId of ids) {
      const item = byId.get(contentId)
      items.push(
        item ? await this.readSettings(connection, item, currentArt, options) : missingItem(contentId),
      )
    }
    return { items }
  }

  /**
   * Changes the pieces that can have a matte; the others are in `failed`. If a changed piece is on screen, it is shown
   * again, so that the new matte appears.
   */
  async applyMatteBulk(
    contentIds: unknown,
    matteId = 'none',
    versions: PieceVersions = {},
  ): Promise<BulkArtChangeResult> {
    const ids = normalizeContentIds(contentIds)
    if (ids.length === 0) return { updatedContentIds: [], failed: [] }
    const connection = this.getConnectionOrThrow()
    return changeEachAndRefreshShown(connection, ids, {
      list: () => connection.art.getArtListOrThrow(),
      versions,
      change: (contentId) => connection.art.changeMatte(contentId, matteId, versions[contentId]),
      failure: 'Failed to change matte.',
    })
  }

  /** Like `applyMatteBulk`, but doesn't read the TV's art list first, because all pieces can have a filter. */
  async applyFilterBulk(
    contentIds: unknown,
    filterId = 'None',
    versions: PieceVersions = {},
  ): Promise<BulkArtChangeResult> {
    const ids = normalizeContentIds(contentIds)
    if (ids.length === 0) return { updatedContentIds: [], failed: [] }
    const connection = this.getConnectionOrThrow()
    return changeEachAndRefreshShown(connection, ids, {
      versions,
      change: (contentId) => connection.art.setPhotoFilter(contentId, filterId, versions[contentId]),
      failure: 'Failed to apply filter.',
    })
  }

  private getConnectionOrThrow(): MattesAndFiltersConnection {
    const connection = this.getTvConnection()
    if (!connection) throw new Error('TV connection is not available')
    return connection
  }

  /** Returns null if the filter isn't known. */
  private async readFilter(
    connection: MattesAndFiltersConnection,
    item: TvArtItem,
    currentArt: TvAnswer | null,
    options: FilterOptions = {},
  ): Promise<string | null> {
    const told = filterIdOrNullIfUnknown(item) ?? filterIdOrNullIfUnknown(currentArt)
    if (told || options.resolveFilterDetails !== true) return told
    return filterIdOrNullIfUnknown(await connection.art.tryToReadPieceDetails(item.content_id))
  }

  private async readSettings(
    connection: MattesAndFiltersConnection,
    item: TvArtItem,
    currentArt: TvAnswer | null,
    options: FilterOptions,
  ): Promise<ArtItemSettings> {
    const onScreen = currentArt?.content_id === item.content_id ? currentArt : null
    const filterId = await this.readFilter(connection, item, onScreen, options)
    return {
      contentId: item.content_id,
      matteId: matteIdOrNone(item),
      filterId,
      filterResolved: filterId !== null,
      supportsMattes: supportsMattesForArtItem(item),
      isDeletable: isMyPhotosArtItem(item),
      filterError: null,
    }
  }
}

interface BulkChange {
  /** Reads the TV's art list. If this function is given, only listed pieces that can have a matte are changed. */
  list?(): Promise<TvArtItem[]>
  versions: PieceVersions
  change(contentId: string): Promise<unknown>
  failure: string
}

async function changeEachAndRefreshShown(
  connection: MattesAndFiltersConnection,
  ids: readonly string[],
  { list, versions, change, failure }: BulkChange,
): Promise<BulkArtChangeResult> {
  const items = await list?.()
  const result: BulkArtChangeResult = { updatedContentIds: [], failed: [] }
  const eligible = ids.filter((contentId) => {
    const item = items?.find((listed) => listed.content_id === contentId)
    // If the TV has given the chosen piece's id to another piece, the id isn't rejected here: `change` then fails with
    // a better error, which says that the chosen piece is gone.
    const isOther = items && isReplaced({ contentId, version: versions[contentId] }, items)
    const takesMattes = isOther || (item && supportsMattesForArtItem(item))
    const message = items && (!item ? NO_LONGER_AVAILABLE : !takesMattes && NO_MATTES)
    if (message) result.failed.push({ contentId, message })
    return !message
  })
  const changeOrReturnError = async (contentId: string): Promise<unknown> => {
    try {
      await connection.throwIfUnansweredAndGone(await change(contentId))
      return null
    } catch (error) {
      return error
    }
  }
  let error: unknown = null
  for (const contentId of eligible) {
    // If the TV is gone, the remaining pieces fail at once, so that they don't each wait for several timeouts.
    if (!isTvOutOfReach(error)) error = await changeOrReturnError(contentId)
    if (error === null) result.updatedContentIds.push(contentId)
    else {
      const code = isObject(error) ? (error.code as ErrorCode | undefined) : undefined
      result.failed.push({ contentId, message: messageOf(error) || failure, ...(code && { code }) })
    }
  }
  // Not awaited, because some TVs take seconds to tell whether they show art.
  void refreshCurrentArtIfAffected(connection, result.updatedContentIds)
  return result
}

/**
 * Shows the piece on screen again if it was changed, because TVs draw a new matte or filter only when they show a piece.
 * Doesn't interrupt a programme.
 */
async function refreshCurrentArtIfAffected(
  connection: MattesAndFiltersConnection,
  updatedContentIds: readonly string[],
): Promise<void> {
  const readAffected = async () => {
    const current = await readCurrentArt(connection)
    return updatedContentIds.includes(String(current?.content_id)) ? current : null
  }
  if (!(await readAffected())) return
  const isArtShown = await isInArtMode(connection)
  // Reads again which piece is on screen, because somebody may have shown another piece during the last request.
  const current = await readAffected()
  if (!current) return
  await connection.art
    .selectImage(String(current.content_id), current.category_id as string | null, isArtShown)
    .catch((error: unknown) => {
      console.warn(`[Simple] The piece on screen could not be shown again: ${messageOf(error)}`)
    })
}

const readCurrentArt = (connection: MattesAndFiltersConnection) =>
  connection.art.getSelectedPiece().catch(() => null)

const missingItem = (contentId: string): ArtItemSettings => ({
  contentId,
  matteId: 'none',
  filterId: null,
  filterResolved: false,
  supportsMattes: false,
  isDeletable: false,
  filterError: NO_LONGER_AVAILABLE,
})
