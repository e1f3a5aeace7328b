import type { Artwork } from '../../../shared/artwork'
import type { TrackedArtwork } from '../../../shared/bridge/sending'
import { SerialQueue } from '../../../shared/serialQueue'
import { sourceOfOriginal } from '../../../shared/artwork/artworkReaders'
import type { AccountClient } from '../../account/accountClient'
import { loggableMessageOf } from '../../storage/toLoggable'
import type { TvArtCloudItem, TvArtEntry, TvArtMatch } from '../../account/accountPayloads'
import type { AtomicStorageService } from '../../storage/atomicStorageService'
import { uniqueContentIds } from '../../tv/art/artItemFields'
import { isObject } from '../../../shared/jsonObject'
import { deviceKeyFor, mapKeyOfAccountTv, type AccountTv } from './accountTv'
import { artworkFromAccount, artworkIdentityForAccount } from './artworkIdentity'
import { isKnownToBeLater, UnreportedRemovals } from './unreportedRemovals'
import { NEW_PIECE_LISTED_WITHIN_MS } from './sentArtChanges'
import type { SentPiece, TrackedTv, SentArtListener, SentArtRecord } from './sentArtRecord'

interface Options {
  account: AccountClient
  sentArt: SentArtRecord
  storage: AtomicStorageService
  /** Returns the last device id that the TV at this address has reported. Null if it isn't known. */
  lastDeviceIdAtIp(ip: string): string | null
  platform?: NodeJS.Platform
  now?: () => number
  flushDelayMs?: number
  checkLimitMs?: number
}

export type CloudCopy = Omit<TvArtMatch, 'variantKey'>

const BACKFILL_KEY = 'tvArtCloudBackfill'
const MOST_ITEMS = 500
const SAME_LIST_MS = 5 * 60 * 1000
/**
 * If the account server doesn't answer, Orvella waits this long before it asks again, so that the sync of a
 * collection doesn't wait for the server at each picture.
 */
const SILENT_FOR_MS = 60 * 1000

/**
 * Synchronises this computer's record of sent art with the account, so that each of the user's devices knows what is on
 * the TVs. Errors of the account server never stop a send: without an answer, Orvella continues as if the account had
 * no record.
 */
export class SentArtCloudSync implements SentArtListener {
  /** Called after this computer's record has got new entries from the account. */
  onPiecesAdded: ((tv: TrackedTv, count: number) => void) | null = null

  private readonly now: () => number
  /**
   * Runs all requests except those of `findUnframedPiecesListedByAccount` one after another, so that a piece isn't
   * removed before it is recorded.
   */
  private readonly requests = new SerialQueue()
  private readonly pending = new Map<string, AccountTv & { items: Map<string, TvArtCloudItem> }>()
  private readonly removals: UnreportedRemovals
  private timer: NodeJS.Timeout | null = null
  private silentUntil = 0
  /** The TVs for which a request to the account has failed. The account may not know all changes of the art on them. */
  private readonly missed = new Set<string>()
  private readonly reconciling = new Set<string>()
  private readonly reconciled = new Map<string, { at: number; signature: string }>()
  /** For each TV whose art the account server didn't return: when Orvella may ask the server again. */
  private readonly unansweredUntil = new Map<string, number>()

  constructor(private readonly options: Options) {
    this.now = options.now ?? Date.now
    this.removals = new UnreportedRemovals(options.storage)
  }

  onPieceSent(artwork: Artwork, tv: TrackedTv, piece: SentPiece): void {
    const accountTv = this.accountTvOf(tv)
    const item = toItem(artwork, piece)
    if (!accountTv || !item) return
    const key = mapKeyOfAccountTv(accountTv)
    const pending = this.pending.get(key) ?? { ...accountTv, items: new Map() }
    this.pending.set(key, pending)
    pending.items.set(item.contentId, item)
    this.removals.forget(accountTv, [item.contentId])
    this.timer ??= setTimeout(() => void this.flush(), this.options.flushDelayMs ?? 400).unref()
  }

  onPiecesRemoved(tv: TrackedTv, contentIds: readonly string[]): void {
    const accountTv = this.accountTvOf(tv)
    const gone = uniqueContentIds(contentIds)
    if (!accountTv || gone.length === 0) return
    for (const id of gone) this.pending.get(mapKeyOfAccountTv(accountTv))?.items.delete(id)
    this.removals.add(accountTv, gone, new Date(this.now()).toISOString())
    void this.flush()
    const { deviceKey } = accountTv
    void this.requestOrNull(accountTv, 'remove', (account) =>
      account.removeTvArt({ deviceKey, contentIds: gone }),
    ).then((answer) => answer !== null && this.removals.forget(accountTv, gone))
  }

  /** Sends all waiting changes to the account now. Resolves when all requests have ended. */
  flush(): Promise<void> {
    if (this.timer) clearTimeout(this.timer)
    this.timer = null
    const pending = [...this.pending.values()]
    this.pending.clear()
    for (const { items, ...accountTv } of pending) {
      for (const slice of slicesOf([...items.values()])) void this.recordOnAccount(accountTv, 'record', slice)
    }
    return this.requests.waitForTasksQueuedSoFar()
  }

  /**
   * Synchronises this computer's record of a TV's art with the account, in the background. `liveContentIds` are the
   * pieces in the TV's new art list. An empty list is ignored, because it is more likely a failed read than a TV
   * without art.
   */
  syncAfterListRead(tv: TrackedTv, liveContentIds: readonly string[]): void {
    const accountTv = this.accountTvOf(tv)
    const live = uniqueContentIds(liveContentIds)
    if (!accountTv || live.length === 0) return
    const key = mapKeyOfAccountTv(accountTv)
    const signature = `${live.length}:${[...live].sort().join('|')}`
    const last = this.reconciled.get(key)
    const isKnown = last?.signature === signature && this.now() - last.at < SAME_LIST_MS
    const isUpToDate = isKnown && !this.missed.has(key)
    if (isUpToDate || this.reconciling.has(key) || this.now() < (this.unansweredUntil.get(key) ?? 0)) return
    this.reconciling.add(key)
    this.missed.delete(key)
    this.reconcile(accountTv, tv, new Set(live))
      .then((isDone) => {
        if (isDone) this.reconciled.set(key, { at: this.now(), signature })
        else this.reconciled.delete(key)
      })
      .catch((error: unknown) => console.warn('[TvArtCloud] sync failed:', loggableMessageOf(error)))
      .finally(() => this.reconciling.delete(key))
  }

  /**
   * Asks the account which pieces on the TV show this artwork without a crop or mat. The account may still list pieces
   * that were deleted, so the caller must check which of them the TV has. Always empty if `artwork` itself has a crop
   * or mat, because another device may have framed it differently.
   */
  async findUnframedPiecesListedByAccount(tv: TrackedTv, artwork: Artwork): Promise<CloudCopy[]> {
    const accountTv = this.accountTvOf(tv)
    const identity = artworkIdentityForAccount(artwork)
    if (!accountTv || !identity || identity.variantKey || this.now() < this.silentUntil) return []
    // A link from an AI app can lead to another picture each time, such as the picture of the day.
    if (artwork.source === 'assistant' && identity.id === null) return []
    const { account, checkLimitMs = 4000 } = this.options
    let timer: NodeJS.Timeout | undefined
    try {
      const answer = await Promise.race([
        account.checkTvArt({ deviceKey: accountTv.deviceKey, items: [identity] }),
        new Promise<null>((resolve) => {
          timer = setTimeout(() => {
            this.silentUntil = this.now() + SILENT_FOR_MS
            resolve(null)
          }, checkLimitMs).unref()
        }),
      ])
      const { sentArt } = this.options
      return (answer?.matches ?? [])
        .filter(
          ({ contentId, sentAt, variantKey }) =>
            contentId &&
            !variantKey &&
            !sentArt.wasReplaced(tv, contentId, sentAt) &&
            !this.removals.wasRemovedAfter(accountTv, contentId, sentAt),
        )
        .map(({ contentId, categoryId, sentAt }) => ({
          contentId,
          categoryId: categoryId || null,
          sentAt: sentAt || null,
        }))
    } catch (error) {
      console.warn('[TvArtCloud] check failed:', loggableMessageOf(error))
      return []
    } finally {
      clearTimeout(timer)
    }
  }

  /**
   * Synchronises the records of one TV's art. Returns false if this has to be repeated, for example because the account
   * didn't answer.
   */
  private async reconcile(accountTv: AccountTv, tv: TrackedTv, live: ReadonlySet<string>): Promise<boolean> {
    const { sentArt } = this.options
    const { deviceKey } = accountTv
    const listedAt = this.now()
    const isBackfilled = await this.reportEarlierPiecesOnce(accountTv, tv, live)
    await this.flush()
    await this.requestOrNull(accountTv, 'prune', async (account) => {
      // Pieces that were just sent may be missing from the TV's list, but the account must keep them.
      const sent = (await sentArt.getArtworksOnTv(tv)).filter(
        ({ trackedLastSentAt }) => Date.parse(trackedLastSentAt) > listedAt - NEW_PIECE_LISTED_WITHIN_MS,
      )
      const liveContentIds = uniqueContentIds([
        ...live,
        ...sent.map(({ trackedContentId }) => trackedContentId),
      ])
      return account.pruneTvArt({ deviceKey, liveContentIds })
    })
    const answer = await this.requestOrNull(accountTv, 'list', (account) => account.getTvArt(deviceKey))
    if (!answer) {
      this.unansweredUntil.set(mapKeyOfAccountTv(accountTv), this.now() + SILENT_FOR_MS)
      return false
    }
    const listed = answer.art.filter(({ contentId }) => live.has(contentId))
    const merged = await this.addEntriesOfAccount(accountTv, tv, listed)
    if (merged > 0) this.onPiecesAdded?.(tv, merged)
    if (isBackfilled) await this.correctAccount(accountTv, tv, listed, live)
    return isBackfilled
  }

  /** Adds the account's new entries to this computer's record, and returns their number. */
  private async addEntriesOfAccount(
    accountTv: AccountTv,
    tv: TrackedTv,
    listed: readonly TvArtEntry[],
  ): Promise<number> {
    const { sentArt } = this.options
    const known = await this.knownPieces(tv)
    let merged = 0
    for (const entry of listed) {
      const { contentId, categoryId, sentAt } = entry
      if (
        sentArt.wasReplaced(tv, contentId, sentAt) ||
        this.removals.wasRemovedAfter(accountTv, contentId, sentAt)
      )
        continue
      const ours = known.get(contentId)
      // The account's record of a piece replaces this computer's if it is newer. But if this computer's record has a
      // date from the TV's list, it is kept, because the TV itself has confirmed the piece.
      if (ours && (ours.trackedVersion || !isKnownToBeLater(sentAt, ours.trackedLastSentAt))) continue
      if (ours) await sentArt.removeHereAndIgnoreOnAccount(tv, [contentId])
      const piece = { contentId, categoryId, lastSentAt: sentAt, fromCloud: true }
      if (await sentArt.recordPresent(artworkFromAccount(entry), tv, piece)) merged += 1
    }
    return merged
  }

  /** Corrects the account's record of one TV's art: adds missing pieces, and removes deleted ones. */
  private async correctAccount(
    accountTv: AccountTv,
    tv: TrackedTv,
    listed: readonly TvArtEntry[],
    live: ReadonlySet<string>,
  ): Promise<void> {
    const known = await this.knownPieces(tv)
    const told = new Map(listed.map((entry) => [entry.contentId, entry]))
    const isMissing = ({ trackedContentId: id, trackedLastSentAt }: TrackedArtwork) => {
      const entry = id ? told.get(id) : undefined
      return id && live.has(id) && (!entry || isKnownToBeLater(trackedLastSentAt, entry.sentAt))
    }
    const missing = itemsOf([...known.values()].filter(isMissing))
    for (const slice of slicesOf(missing)) await this.recordOnAccount(accountTv, 'record', slice)
    const corrected = new Set(missing.map(({ contentId }) => contentId))
    const contentIds = listed
      .filter(({ contentId, sentAt }) => {
        const ours = known.get(contentId)
        if (ours) return !corrected.has(contentId) && isKnownToBeLater(ours.trackedLastSentAt, sentAt)
        return this.removals.wasRemovedAfter(accountTv, contentId, sentAt)
      })
      .map(({ contentId }) => contentId)
    const { deviceKey } = accountTv
    if (contentIds.length > 0) {
      await this.requestOrNull(accountTv, 'remove', (account) =>
        account.removeTvArt({ deviceKey, contentIds }),
      )
    }
    if (!this.missed.has(mapKeyOfAccountTv(accountTv))) this.removals.forgetAll(accountTv)
  }

  private async knownPieces(tv: TrackedTv): Promise<Map<string | null, TrackedArtwork>> {
    const pieces = await this.options.sentArt.getArtworksOnTv(tv)
    return new Map(pieces.map((piece) => [piece.trackedContentId, piece]))
  }

  /**
   * Tells the account about pieces that this computer sent before the user signed in. After one success for a user and
   * a TV, this does nothing more. Returns false if it has failed.
   */
  private async reportEarlierPiecesOnce(
    accountTv: AccountTv,
    tv: TrackedTv,
    live: ReadonlySet<string>,
  ): Promise<boolean> {
    const { sentArt, storage } = this.options
    const mark = mapKeyOfAccountTv(accountTv)
    const marks = () => storage.view<Record<string, string>>(BACKFILL_KEY, isObject) ?? {}
    if (marks()[mark]) return true
    const pieces = await sentArt.getArtworksOnTv(tv)
    const items = itemsOf(
      pieces.filter(({ trackedContentId }) => trackedContentId && live.has(trackedContentId)),
    )
    for (const slice of slicesOf(items))
      if (!(await this.recordOnAccount(accountTv, 'backfill', slice))) return false
    if (this.userId() !== accountTv.userId) return false
    return storage.atomicWrite(BACKFILL_KEY, { ...marks(), [mark]: new Date(this.now()).toISOString() })
  }

  private recordOnAccount(
    { ...accountTv }: AccountTv,
    label: string,
    items: TvArtCloudItem[],
  ): Promise<unknown> {
    const { platform = process.platform } = this.options
    const sentFrom = platform === 'darwin' ? 'mac' : platform === 'win32' ? 'windows' : platform
    const { deviceKey } = accountTv
    return this.requestOrNull(accountTv, label, (account) =>
      account.recordTvArt({ deviceKey, sentFrom, items }),
    )
  }

  /** Sends a request to the account. Null if the request fails, or if the user has signed out before it is sent. */
  private requestOrNull<T>(
    accountTv: AccountTv,
    label: string,
    request: (account: AccountClient) => Promise<T>,
  ): Promise<T | null> {
    return this.requests.run(async () => {
      if (this.userId() !== accountTv.userId) return null
      try {
        return await request(this.options.account)
      } catch (error) {
        // The error may contain the access token, which `loggableMessageOf` leaves out.
        console.warn(`[TvArtCloud] ${label} failed:`, loggableMessageOf(error))
        this.missed.add(mapKeyOfAccountTv(accountTv))
        return null
      }
    })
  }

  private userId(): string | null {
    const { account } = this.options
    return (account.hasAuthenticatedSession() && account.getSessionUser()?.id) || null
  }

  /**
   * Returns the current user and the TV's device id. Null while nobody is signed in. Also null if the device id isn't
   * known, because other devices couldn't find the TV's record.
   */
  private accountTvOf(tv: TrackedTv): AccountTv | null {
    const userId = this.userId()
    const reported = tv.ip ? this.options.lastDeviceIdAtIp(tv.ip) : null
    const deviceKey = deviceKeyFor(tv) ?? deviceKeyFor({ deviceKey: reported })
    return userId && deviceKey ? { userId, deviceKey } : null
  }
}

/**
 * The items that are sent to the account for pieces in this computer's record. AI paintings are left out, because their
 * titles are private and they may belong to another user of this computer.
 */
const itemsOf = (pieces: readonly TrackedArtwork[]): TvArtCloudItem[] =>
  pieces
    .filter((artwork) => sourceOfOriginal(artwork) !== 'ai-art')
    .flatMap((artwork) => {
      const { trackedContentId, trackedCategoryId, trackedLastSentAt } = artwork
      const piece = {
        contentId: trackedContentId,
        categoryId: trackedCategoryId,
        lastSentAt: trackedLastSentAt,
      }
      return toItem(artwork, piece) ?? []
    })

function toItem(artwork: Artwork, { contentId, categoryId, lastSentAt }: SentPiece): TvArtCloudItem | null {
  const identity = artworkIdentityForAccount(artwork)
  if (!identity || !contentId) return null
  return { contentId, categoryId: categoryId || null, sentAt: lastSentAt || null, ...identity }
}

function slicesOf<T>(items: readonly T[]): T[][] {
  const count = Math.ceil(items.length / MOST_ITEMS)
  return Array.from({ length: count }, (_, i) => items.slice(i * MOST_ITEMS, (i + 1) * MOST_ITEMS))
}
