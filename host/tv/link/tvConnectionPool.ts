import { setTimeout as pause } from 'node:timers/promises'
import type { Orientation } from '../../../shared/bridge/pictures'
import type {
  PooledTvArt,
  PooledTvStatus,
  PoolTarget,
  TvAnswer,
  TvConnectionState,
  TvRecord,
} from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import type { PoolTvKey } from '../../../shared/tvKeys'
import type { Pushes } from '../../bridge/pushes'
import { getTvDisplayName } from '../identity'
import { textOf } from '../../../shared/jsonObject'
import type { SimpleTvConnection, TvConnectionEvent } from './simpleTvConnection'

/**
 * After these, a TV may show something else. Its answers to our own questions aren't among them: they would make
 * every look at a TV start the next one.
 */
const ART_CHANGE_EVENTS = ['image_selected', 'image_added', 'image_deleted', 'art_mode_changed']

export interface PoolTimeLimits {
  /** The first wait before another attempt. It doubles with each one, up to the longest. */
  reconnect: number
  longestReconnect: number
  artPoll: number
  /** Right after an upload, a TV may refuse a thumbnail for a moment. */
  thumbnailRetry: number
  /** How long after a start or a sleep a TV may need to be back. */
  gathering: number
}

const defaultLimits: PoolTimeLimits = {
  reconnect: 10_000,
  longestReconnect: 300_000,
  artPoll: 30_000,
  thumbnailRetry: 1500,
  gathering: 30_000,
}

export interface TvConnectionPoolOptions {
  makeConnection(onEvent: (...event: TvConnectionEvent) => void): SimpleTvConnection
  push: Pushes['toActiveWindow']
  /** A TV is there, perhaps again. */
  reached?(tv: TvRecord): void
  /** Our own preview of a piece that we sent: of portrait art, TVs hand out only a landscape strip. */
  ownPreview?(connection: SimpleTvConnection, contentId: string): Promise<string | null>
  limits?: PoolTimeLimits
  now?: () => number
}

export interface TvPoolDiagnostics {
  tvKey: PoolTvKey
  name: string
  ip: string
  model: string | null
  state: TvConnectionState
  orientation: Orientation | null
  connects: number
  drops: number
  connectedForMs: number
  totalConnectedMs: number
  trackedForMs: number
  lastDropAt: string | null
  retryingInMs: number | null
  lastError: string | null
}

interface PoolEntry {
  tvKey: PoolTvKey
  tv: TvRecord
  connection: SimpleTvConnection
  state: TvConnectionState
  reconnectTimer: NodeJS.Timeout | undefined
  /** Waits since the TV was last authorized. */
  failures: number
  orientation: Orientation | null
  /** Of pieces that the TV has shown, also while they are on their way. */
  thumbnails: Map<string, Promise<string | null>>
  stats: {
    addedAt: number
    connects: number
    drops: number
    connectedSince: number | null
    /** Of earlier connections. */
    connectedMs: number
    lastDropAt: number | null
    lastError: string | null
  }
}

/**
 * One connection to each TV that the window names, beside the main one, so that every TV can tell what it shows and
 * take pictures at any time. A TV that goes is tried again for as long as it belongs to the pool.
 */
export class TvConnectionPool {
  private readonly entries = new Map<PoolTvKey, PoolEntry>()
  private readonly limits: PoolTimeLimits
  private readonly now: () => number
  private pollTimer: NodeJS.Timeout | undefined
  private startedAt: number

  constructor(private readonly options: TvConnectionPoolOptions) {
    this.limits = options.limits ?? defaultLimits
    this.now = options.now ?? Date.now
    this.startedAt = this.now()
  }

  /** Makes the pool hold exactly these TVs. A TV with a new address is a new one. */
  async sync(targets: readonly PoolTarget[]): Promise<PooledTvStatus[]> {
    const wanted = new Map(
      targets.filter(({ tvKey, tv }) => tvKey && tv?.ip).map(({ tvKey, tv }) => [tvKey, tv]),
    )
    for (const entry of [...this.entries.values()]) {
      if (wanted.get(entry.tvKey)?.ip !== entry.tv.ip) this.remove(entry)
    }
    for (const [tvKey, tv] of wanted) if (!this.entries.has(tvKey)) this.add(tvKey, tv)
    if (this.entries.size === 0) this.stopPolling()
    else this.pollTimer ??= setInterval(() => this.pollArt(), this.limits.artPoll)
    return this.status()
  }

  status(): PooledTvStatus[] {
    return [...this.entries.values()].map(({ tvKey, state, orientation }) => ({ tvKey, state, orientation }))
  }

  /** All of them, or the one at this address. */
  retryOffline(ip?: string): void {
    for (const entry of this.entries.values()) {
      if (ip !== undefined && entry.tv.ip !== ip) continue
      if (entry.state !== 'disconnected' && entry.state !== 'error') continue
      entry.failures = 0
      void this.connect(entry)
    }
  }

  /** The computer has slept: no connection lives any more, whatever it says. */
  resetForWake(): void {
    this.startedAt = this.now()
    for (const entry of this.entries.values()) {
      entry.failures = 0
      entry.connection.resetForWake()
      void this.connect(entry)
    }
  }

  /**
   * Settles when these TVs are connected. One that isn't is waited for only in the first half minute after a start or
   * a sleep: later, it is off.
   */
  async whenGathered(tvKeys: readonly PoolTvKey[]): Promise<void> {
    const isMissing = (tvKey: PoolTvKey) => this.entries.get(tvKey)?.state !== 'authorized'
    while (this.now() - this.startedAt < this.limits.gathering && tvKeys.some(isMissing)) await pause(250)
  }

  /** The way to send to a TV; null while it isn't connected. */
  getConnection(tvKey: PoolTvKey): { connection: SimpleTvConnection; tv: TvRecord } | null {
    const entry = this.entries.get(tvKey)
    return entry?.state === 'authorized' ? { connection: entry.connection, tv: entry.tv } : null
  }

  async getCurrentArt(tvKey: PoolTvKey): Promise<PooledTvArt | null> {
    const entry = this.entries.get(tvKey)
    if (entry?.state !== 'authorized') return null
    const [current, artMode] = await Promise.all([
      entry.connection.getCurrentArt().catch(() => null),
      entry.connection.getArtmodeStatus().catch(() => null),
    ])
    const contentId = textOf(current?.content_id) || null
    return {
      contentId,
      categoryId: textOf(current?.category_id),
      thumbnail: contentId && (await this.thumbnailOf(entry, contentId)),
      artMode: textOf(artMode?.value)?.toLowerCase() ?? null,
    }
  }

  diagnostics(): TvPoolDiagnostics[] {
    const now = this.now()
    return [...this.entries.values()].map(({ tvKey, tv, state, orientation, failures, stats }) => {
      const connectedForMs = stats.connectedSince === null ? 0 : now - stats.connectedSince
      return {
        tvKey,
        name: getTvDisplayName(tv),
        ip: tv.ip,
        model: tv.modelName || null,
        state,
        orientation: orientation ?? tv.orientation ?? null,
        connects: stats.connects,
        drops: stats.drops,
        connectedForMs,
        totalConnectedMs: stats.connectedMs + connectedForMs,
        trackedForMs: now - stats.addedAt,
        lastDropAt: stats.lastDropAt === null ? null : new Date(stats.lastDropAt).toISOString(),
        retryingInMs: state === 'authorized' ? null : this.waitAfter(Math.max(failures - 1, 0)),
        lastError: stats.lastError,
      }
    })
  }

  disconnectAll(): void {
    for (const entry of [...this.entries.values()]) this.remove(entry)
    this.stopPolling()
  }

  // Who belongs to the pool

  private add(tvKey: PoolTvKey, tv: TvRecord): void {
    const entry: PoolEntry = {
      tvKey,
      tv,
      connection: this.options.makeConnection((...event) => {
        if (this.has(entry)) this.handleEvent(entry, event)
      }),
      state: 'disconnected',
      reconnectTimer: undefined,
      failures: 0,
      orientation: null,
      thumbnails: new Map(),
      stats: {
        addedAt: this.now(),
        connects: 0,
        drops: 0,
        connectedSince: null,
        connectedMs: 0,
        lastDropAt: null,
        lastError: null,
      },
    }
    this.entries.set(tvKey, entry)
    void this.connect(entry)
  }

  private remove(entry: PoolEntry): void {
    this.entries.delete(entry.tvKey)
    clearTimeout(entry.reconnectTimer)
    entry.connection.disconnect()
    this.options.push('walls.onTvState', { tvKey: entry.tvKey, state: 'removed' })
  }

  /** What still comes from an entry that has left says nothing about the TV that took its key. */
  private has(entry: PoolEntry): boolean {
    return this.entries.get(entry.tvKey) === entry
  }

  // Staying connected

  private async connect(entry: PoolEntry): Promise<void> {
    if (entry.connection.hasRefused(entry.tv)) return this.scheduleReconnect(entry)
    clearTimeout(entry.reconnectTimer)
    try {
      await entry.connection.connect(entry.tv)
    } catch (error) {
      if (!this.has(entry)) return
      entry.stats.lastError = messageOf(error)
      this.setState(entry, 'disconnected')
      this.scheduleReconnect(entry)
    }
  }

  private scheduleReconnect(entry: PoolEntry): void {
    clearTimeout(entry.reconnectTimer)
    entry.reconnectTimer = setTimeout(() => {
      if (entry.state !== 'authorized') void this.connect(entry)
    }, this.waitAfter(entry.failures))
    entry.failures += 1
  }

  private waitAfter(failures: number): number {
    return Math.min(this.limits.longestReconnect, this.limits.reconnect * 2 ** failures)
  }

  private handleEvent(entry: PoolEntry, event: TvConnectionEvent): void {
    const { tvKey } = entry
    if (event[0] === 'connection-change') {
      const { state } = event[1]
      this.setState(entry, state)
      if (state === 'disconnected' || state === 'error') this.scheduleReconnect(entry)
    } else if (event[0] === 'authorization-prompt') {
      if (event[1].waiting) this.options.push('walls.onTvState', { tvKey, state: 'awaiting_authorization' })
    } else if (event[2]) {
      this.handleArtEvent(entry, event[2])
    }
  }

  private setState(entry: PoolEntry, state: TvConnectionState): void {
    const { tvKey, stats } = entry
    if (state === entry.state) return
    if (state === 'authorized') {
      stats.connects += 1
      stats.connectedSince = this.now()
    } else if (stats.connectedSince !== null) {
      stats.drops += 1
      stats.lastDropAt = this.now()
      stats.connectedMs += stats.lastDropAt - stats.connectedSince
      stats.connectedSince = null
    }
    entry.state = state
    this.options.push('walls.onTvState', { tvKey, state })
    if (state === 'authorized') this.authorized(entry)
  }

  private authorized(entry: PoolEntry): void {
    const { tvKey, connection } = entry
    entry.failures = 0
    // Others may have changed its library meanwhile.
    entry.thumbnails.clear()
    this.options.push('walls.onArtChanged', { tvKey })
    this.options.reached?.(entry.tv)
    connection.getCurrentRotation().then(
      (orientation) => {
        if (!orientation || !this.has(entry)) return
        entry.orientation = orientation
        this.options.push('walls.onTvOrientation', { tvKey, orientation })
      },
      () => {},
    )
  }

  // What the TVs show

  private pollArt(): void {
    for (const tvKey of this.entries.keys()) this.options.push('walls.onArtChanged', { tvKey })
  }

  private stopPolling(): void {
    clearInterval(this.pollTimer)
    this.pollTimer = undefined
  }

  private handleArtEvent(entry: PoolEntry, { event = '', content_id: contentId }: TvAnswer): void {
    if (!ART_CHANGE_EVENTS.includes(event)) return
    // TVs give the id of a deleted piece to the next one.
    if (event === 'image_added' || event === 'image_deleted') {
      if (typeof contentId === 'string' && contentId) entry.thumbnails.delete(contentId)
      else entry.thumbnails.clear()
    }
    this.options.push('walls.onArtChanged', { tvKey: entry.tvKey })
  }

  private thumbnailOf(entry: PoolEntry, contentId: string): Promise<string | null> {
    const { thumbnails } = entry
    const known = thumbnails.get(contentId)
    if (known) return known
    const thumbnail = this.fetchThumbnail(entry, contentId)
    thumbnails.set(contentId, thumbnail)
    void thumbnail.then((picture) => {
      if (!picture && thumbnails.get(contentId) === thumbnail) thumbnails.delete(contentId)
    })
    return thumbnail
  }

  private async fetchThumbnail(entry: PoolEntry, contentId: string): Promise<string | null> {
    const { connection, tv } = entry
    const isUpright = (entry.orientation ?? tv.orientation) === 'portrait'
    const own = isUpright && (await this.options.ownPreview?.(connection, contentId).catch(() => null))
    if (own) return own
    const first = await connection.getThumbnail(contentId, { source: 'wall' })
    if (first) return first
    await pause(this.limits.thumbnailRetry)
    return connection.getThumbnail(contentId, { source: 'wall' })
  }
}
