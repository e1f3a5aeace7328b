import { hostBridge } from '../../../bridge'
import type { WindowTv } from '../../../window/savedTvs'
import type { TvPiece } from './tvPieces'

const fetchesAtOnce = 10
/**
 * The number of thumbnails that are read from the host's cache at the same time. With more, the requests for visible
 * thumbnails would have to wait.
 */
const cacheReadsAtOnce = 4
const mostAttempts = 3
const retryAfterMs = 2000

/** The thumbnail requests since the last `pause`. Answers to requests of earlier rounds are ignored. */
class Round {
  /** Content ids in the order in which they were requested. */
  readonly queue = new Set<string>()
  /** The running request for each piece. Answers to earlier requests for the same id are ignored. */
  readonly inFlight = new Map<string, object>()
  readonly attempts = new Map<string, number>()
  readonly retryTimers = new Map<string, number>()
  readonly givenUp = new Set<string>()
  /**
   * True once the art list has been read. No thumbnail is requested before that: TVs reuse ids, so a request without
   * the piece's date might return the picture of a deleted piece.
   */
  areDatesKnown = false
  isRunning = false
}

/**
 * The thumbnails of one TV. Thumbnails in the host's cache are read and shown all together. The others are fetched from
 * the TV when their tiles are rendered. Each tile subscribes to its own thumbnail.
 */
export class TvArtThumbnails {
  private readonly pictures = new Map<string, string>()
  private readonly watchers = new Map<string, Set<() => void>>()
  private versions = new Map<string, string | null>()
  private round = new Round()

  constructor(private readonly tv: WindowTv) {}

  readonly get = (contentId: string): string | undefined => this.pictures.get(contentId)

  watch(contentId: string, watcher: () => void): () => void {
    const watchers = this.watchers.get(contentId) ?? new Set()
    this.watchers.set(contentId, watchers.add(watcher))
    return () => {
      watchers.delete(watcher)
      if (watchers.size === 0 && this.watchers.get(contentId) === watchers) this.watchers.delete(contentId)
    }
  }

  /**
   * Forgets all thumbnails: TVs reuse the ids of deleted pieces. Fetches none until `resumeAndShowCached` is called.
   */
  clearAndPause(): void {
    this.pause()
    const known = [...this.pictures.keys()]
    this.pictures.clear()
    this.notifyWatchers(known)
  }

  /**
   * Drops all waiting requests, and ignores answers that still arrive. New requests wait until `resumeAndShowCached` is
   * called.
   */
  pause(): void {
    for (const timer of this.round.retryTimers.values()) window.clearTimeout(timer)
    this.round = new Round()
  }

  /**
   * Starts to fetch thumbnails from the TV, and shows those in the host's cache all together. Pass all pieces on the
   * TV, because their dates tell reused ids apart. Resolves when the cached thumbnails are shown.
   */
  resumeAndShowCached(items: readonly TvPiece[]): Promise<void> {
    this.versions = new Map(items.map((item) => [item.content_id, item.image_date ?? null]))
    this.round.areDatesKnown = true
    this.fetchNext(this.round)
    return this.showCached(items)
  }

  /**
   * Adds a piece that was sent after the list was read. Its thumbnail is fetched even if a deleted piece had the same
   * id.
   */
  addPiece({ content_id: contentId, image_date: version = null }: TvPiece): void {
    this.versions.set(contentId, version)
    this.round.givenUp.delete(contentId)
    if (this.watchers.has(contentId)) this.request(contentId)
  }

  private async showCached(items: readonly TvPiece[]): Promise<void> {
    const { round } = this
    const found = new Map<string, { picture: string; version: string | null | undefined }>()
    const left = items.map((item) => item.content_id).values()
    const readOn = async () => {
      for (const contentId of left) {
        if (round !== this.round) return
        if (this.pictures.has(contentId) || round.inFlight.has(contentId)) continue
        const version = this.versions.get(contentId)
        const picture = await hostBridge.tvArt
          .getCachedThumbnail(this.tv, contentId, version)
          .catch(() => null)
        if (picture) found.set(contentId, { picture, version })
      }
    }
    await Promise.all(Array.from({ length: cacheReadsAtOnce }, readOn))
    if (round !== this.round) return
    for (const [contentId, { picture, version }] of found) {
      const isCurrent = this.versions.get(contentId) === version && !round.givenUp.has(contentId)
      if (isCurrent) this.pictures.set(contentId, picture)
    }
    this.notifyWatchers(found.keys())
  }

  /**
   * Fetches a thumbnail. After three failures, requests for this piece are ignored until the thumbnails are paused and
   * resumed.
   */
  request(contentId: string): void {
    const { round } = this
    if (
      this.pictures.has(contentId) ||
      round.inFlight.has(contentId) ||
      round.retryTimers.has(contentId) ||
      round.givenUp.has(contentId)
    )
      return
    round.queue.add(contentId)
    this.fetchSoon(round)
  }

  /**
   * Fetches a thumbnail again, because the host has a better one now. The old one stays until the new one arrives. Does
   * nothing if this thumbnail wasn't fetched yet.
   */
  refetchIfRequested(contentId: string): void {
    const { round } = this
    if (this.pictures.has(contentId) || round.inFlight.has(contentId)) void this.fetch(round, contentId)
  }

  /**
   * Called when a tile has left the view, so that the thumbnails of visible tiles are fetched first. A request that was
   * already sent to the TV continues.
   */
  cancelWaitingRequest(contentId: string): void {
    this.round.queue.delete(contentId)
  }

  /**
   * Drops the thumbnails of deleted pieces, and the requests for them. Requests for these ids are then ignored until
   * `addPiece` is called.
   */
  removePieces(contentIds: readonly string[]): void {
    const { round } = this
    for (const contentId of contentIds) {
      this.pictures.delete(contentId)
      round.givenUp.add(contentId)
      round.attempts.delete(contentId)
      round.queue.delete(contentId)
      round.inFlight.delete(contentId)
    }
    this.notifyWatchers(contentIds)
    this.fetchNext(round)
  }

  /** Starts to fetch thumbnails after a short wait, in which all tiles of the same rendering can request theirs. */
  private fetchSoon(round: Round): void {
    if (round.isRunning) return
    round.isRunning = true
    queueMicrotask(() => this.fetchNext(round))
  }

  private fetchNext(round: Round): void {
    if (round !== this.round || !round.areDatesKnown) return
    for (const contentId of round.queue) {
      if (round.inFlight.size >= fetchesAtOnce) break
      round.queue.delete(contentId)
      if (this.pictures.has(contentId) || round.givenUp.has(contentId)) continue
      void this.fetch(round, contentId)
    }
    round.isRunning = round.inFlight.size > 0
  }

  private async fetch(round: Round, contentId: string): Promise<void> {
    const request = {}
    round.inFlight.set(contentId, request)
    const version = this.versions.get(contentId) ?? null
    const picture = await hostBridge.tvArt
      .getThumbnail(this.tv, contentId, { version })
      .catch((error: unknown) => {
        console.warn(`[Queue] No thumbnail of ${contentId}:`, error)
        return null
      })
    if (round !== this.round || round.inFlight.get(contentId) !== request) return
    round.inFlight.delete(contentId)
    if (picture) {
      this.pictures.set(contentId, picture)
      this.notifyWatchers([contentId])
    } else this.retryOrGiveUp(round, contentId)
    this.fetchNext(round)
  }

  private retryOrGiveUp(round: Round, contentId: string): void {
    const attempts = (round.attempts.get(contentId) ?? 0) + 1
    round.attempts.set(contentId, attempts)
    if (attempts >= mostAttempts) {
      round.givenUp.add(contentId)
      return
    }
    const retry = () => {
      round.retryTimers.delete(contentId)
      if (this.pictures.has(contentId) || round.givenUp.has(contentId)) return
      round.queue.add(contentId)
      round.isRunning = true
      this.fetchNext(round)
    }
    round.retryTimers.set(contentId, window.setTimeout(retry, retryAfterMs * attempts))
  }

  private notifyWatchers(contentIds: Iterable<string>): void {
    for (const contentId of contentIds) {
      for (const watcher of [...(this.watchers.get(contentId) ?? [])]) watcher()
    }
  }
}
