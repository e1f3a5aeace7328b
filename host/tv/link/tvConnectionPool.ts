import { setTimeout as pause } from 'node:timers/promises'
import type { Orientation } from '../../../shared/bridge/pictures'
import type {
  PooledTvArt,
  PooledTvStatus,
  PoolTarget,
  TvAnswer,
  TvAuthorizationPrompt,
  TvConnectionChange,
  TvConnectionState,
  TvMessage,
  TvRecord,
} from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import type { PoolTvKey } from '../../../shared/tvKeys'
import type { Pushes } from '../../bridge/pushes'
import { getTvDisplayName } from '../identity'
import { textOf } from '../../../shared/jsonObject'
import { notConnectedError, TvUnreachableError } from '../tvErrors'
import { DELETED_EVENTS, SELECTED_EVENTS } from './artRequests'
import type { SimpleTvConnection, TvConnectionEvent } from './simpleTvConnection'
import { TvQuestions } from './tvQuestions'

/**
 * After these, a TV may show something else. Its answers to our own questions aren't among them: they would make
 * every look at a TV start the next one.
 */
const ART_CHANGE_EVENTS = [...SELECTED_EVENTS, ...DELETED_EVENTS, 'image_added', 'art_mode_changed']

export interface PoolTimeLimits {
  /** The first wait before another attempt. It doubles with each one, up to the longest. */
  reconnect: number
  longestReconnect: number
  artPoll: number
  /** Right after an upload, a TV may refuse a thumbnail for a moment. */
  thumbnailRetry: number
  /** How long after a start or a sleep a TV may need to be back. */
  gathering: number
  /** The network needs a moment to come back after a sleep. */
  wake: number
  /** A sleeping TV may refuse connections for 15 s after its wake-up packet. */
  reach: number
  /** A TV that has given no answer at all by then is off, not asleep. */
  silence: number
  /** Its viewer has to find the remote control first. */
  question: number
  look: number
}

const defaultLimits: PoolTimeLimits = {
  reconnect: 10_000,
  longestReconnect: 300_000,
  artPoll: 30_000,
  thumbnailRetry: 1500,
  gathering: 30_000,
  wake: 2500,
  reach: 20_000,
  silence: 12_000,
  question: 30_000,
  look: 100,
}

export interface TvConnectionPoolOptions {
  makeConnection(onEvent: (...event: TvConnectionEvent) => void): SimpleTvConnection
  push: Pushes['toActiveWindow']
  /** The connected TV is another one, or its connection has changed. */
  connectedTvChanged?(change: TvConnectionChange): void
  /** From the connected TV. */
  message?(message: TvMessage): void
  /** Our own preview of a piece that we sent: of portrait art, TVs hand out only a landscape strip. */
  ownPreview?(connection: SimpleTvConnection, contentId: string): Promise<string | null>
  limits?: Partial<PoolTimeLimits>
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
  /** When the TV last gave any sign of life, be it a refusal. */
  heardAt: number
  /** The last attempt ended before the TV had answered a question. */
  isOutOfReach: boolean
  /** Since it last let Orvella in, the window has heard of its question. */
  hasAsked: boolean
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

/** For each TV. A slideshow may show thousands of pieces, of 60 kB each. */
const KEPT_THUMBNAILS = 20

const isOffline = ({ state }: PoolEntry) => state === 'disconnected' || state === 'error'

interface ReachOptions {
  /** Called when the TV asks its viewer. */
  onQuestion?: () => void
}

/**
 * The one connection to each saved TV. Everything that works on a TV uses it, so that nobody has to wait for work on
 * another TV. A TV that goes is tried again for as long as it belongs to the pool.
 */
export class TvConnectionPool {
  private readonly entries = new Map<PoolTvKey, PoolEntry>()
  private readonly limits: PoolTimeLimits
  private readonly now: () => number
  private pollTimer: NodeJS.Timeout | undefined
  private wakeTimer: NodeJS.Timeout | undefined
  private startedAt: number
  /** The TV that was last open in the window. */
  private connectedKey: PoolTvKey | null = null
  private readonly questions: TvQuestions
  /** By TV, how many callers wait in `reach`. */
  private readonly awaited = new Map<PoolTvKey, number>()

  constructor(private readonly options: TvConnectionPoolOptions) {
    this.limits = { ...defaultLimits, ...options.limits }
    this.now = options.now ?? Date.now
    this.startedAt = this.now()
    this.questions = new TvQuestions((prompt) => options.push('tvConnection.onAuthorizationPrompt', prompt))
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

  /** A TV that knows Orvella also opens its channel before it lets it in, but asks nobody. */
  stateOf(tvKey: PoolTvKey): TvConnectionState {
    const { state = 'disconnected', connection } = this.entries.get(tvKey) ?? {}
    if (connection?.isAsking) return 'awaiting_authorization'
    return state === 'awaiting_authorization' ? 'connecting' : state
  }

  /** For a user who is about to send to several TVs. Those that have been switched off are woken. */
  retryOffline(): void {
    for (const { connection } of this.offline()) connection.wakeForWork()
    this.connectOffline()
  }

  /** The computer has slept: no connection lives any more, whatever it says. */
  resetForWake(): void {
    this.startedAt = this.now()
    for (const { connection } of this.entries.values()) connection.resetForWake()
    this.retryAfterWake()
  }

  /** Waking fires several events; the last one counts. */
  retryAfterWake(): void {
    clearTimeout(this.wakeTimer)
    this.wakeTimer = setTimeout(() => this.connectOffline(), this.limits.wake)
  }

  /**
   * Settles when these TVs are connected. One that isn't is waited for only in the first half minute after a start or
   * a sleep: later, it is off.
   */
  async whenGathered(tvKeys: readonly PoolTvKey[]): Promise<void> {
    const isMissing = (tvKey: PoolTvKey) => this.entries.get(tvKey)?.state !== 'authorized'
    while (this.now() - this.startedAt < this.limits.gathering && tvKeys.some(isMissing)) await pause(250)
  }

  /**
   * Settles when the TV is connected. It is woken, and tried again until it has had time to wake up. Ask for its
   * connection before each request: a TV that gets another address gets another connection.
   */
  async reach(tvKey: PoolTvKey, tv: TvRecord, { onQuestion }: ReachOptions = {}): Promise<void> {
    // Right after the start, the window hasn't named its TVs yet.
    if (!this.entries.has(tvKey)) this.add(tvKey, tv)
    this.awaited.set(tvKey, (this.awaited.get(tvKey) ?? 0) + 1)
    this.questions.remind(tvKey)
    const begun = this.now()
    let end = begun + this.limits.silence
    let isAsking = false
    /** A question that the TV was showing already has less time left, so another one may follow. */
    let isOldQuestion = this.entries.get(tvKey)?.connection.isAsking ?? false
    let hasHungUp = false
    try {
      for (; ; await pause(this.limits.look)) {
        const entry = this.entries.get(tvKey)
        if (!entry || entry.connection.hasRefused(entry.tv)) throw notConnectedError()
        if (entry.state === 'authorized') return
        entry.connection.wakeForWork()
        if (entry.heardAt >= begun) end = Math.max(end, begun + this.limits.reach)
        if (entry.connection.isAsking) {
          if (!isAsking) {
            end = this.now() + this.limits.question
            onQuestion?.()
          }
          isAsking = true
        } else if (isOffline(entry)) {
          // Allow may have been chosen since. Only once, or such a TV would ask again and again.
          const isUnanswered = entry.connection.hungUpAsking && !hasHungUp
          if (isAsking && !isOldQuestion && !isUnanswered) throw notConnectedError()
          hasHungUp ||= isAsking
          isAsking = isOldQuestion = false
          entry.failures = 0
          void this.connect(entry)
        }
        if (this.now() < end) continue
        // The screens would go on saying that it is connecting.
        if (!isOffline(entry)) entry.connection.resetForWake()
        throw entry.heardAt < begun || entry.isOutOfReach
          ? new TvUnreachableError(tv.ip)
          : notConnectedError()
      }
    } finally {
      this.awaited.set(tvKey, this.awaited.get(tvKey)! - 1)
    }
  }

  /** Of the TV that was last open in the window; null for none. */
  get connectedTv(): SimpleTvConnection | null {
    return this.entries.get(this.connectedKey ?? '')?.connection ?? null
  }

  /** Makes a TV the connected one, or none. Its connection and those of the others stay as they are. */
  choose(tvKey: PoolTvKey | null): void {
    this.connectedKey = tvKey
    this.tellConnectedTv()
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
    clearTimeout(this.wakeTimer)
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
      heardAt: -Infinity,
      isOutOfReach: false,
      hasAsked: false,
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
    if (entry.tvKey === this.connectedKey) this.tellConnectedTv()
  }

  private tellConnectedTv(): void {
    const { connectedTv } = this
    const { connectionState: state = 'disconnected', currentTv: tv = null } = connectedTv ?? {}
    this.options.connectedTvChanged?.({ state, tv, tvKey: connectedTv?.getTvKey() ?? null })
  }

  /** What still comes from an entry that has left says nothing about the TV that took its key. */
  private has(entry: PoolEntry): boolean {
    return this.entries.get(entry.tvKey) === entry
  }

  // Staying connected

  private offline(): PoolEntry[] {
    return [...this.entries.values()].filter(isOffline)
  }

  private connectOffline(): void {
    for (const entry of this.offline()) {
      entry.failures = 0
      void this.connect(entry)
    }
  }

  private async connect(entry: PoolEntry): Promise<void> {
    if (entry.connection.hasRefused(entry.tv)) return this.scheduleReconnect(entry)
    clearTimeout(entry.reconnectTimer)
    try {
      await entry.connection.connect(entry.tv)
    } catch (error) {
      if (!this.has(entry)) return
      entry.isOutOfReach = error instanceof TvUnreachableError
      if (!(error instanceof TvUnreachableError) || error.hasRefused) entry.heardAt = this.now()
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
      const { state, tv } = event[1]
      // Two TVs may have exchanged their addresses, which the connection has found out.
      if (tv && tv.ip !== entry.tv.ip) entry.tv = { ...entry.tv, ip: tv.ip }
      this.setState(entry, state)
      if (tvKey === this.connectedKey) this.options.connectedTvChanged?.(event[1])
      if (state === 'disconnected' || state === 'error') this.scheduleReconnect(entry)
    } else if (event[0] === 'authorization-prompt') {
      this.handlePrompt(entry, event[1])
    } else {
      if (tvKey === this.connectedKey) this.options.message?.(event[1])
      if (event[2]) this.handleArtEvent(entry, event[2])
    }
  }

  /** The pool tries a TV again and again. Its question is news once, and whenever somebody waits for the TV. */
  private handlePrompt(entry: PoolEntry, prompt: TvAuthorizationPrompt): void {
    const { tvKey, connection } = entry
    if (prompt.phase === 'authorization_complete') {
      return this.questions.over(tvKey, prompt, connection.connectionState === 'authorized')
    }
    if (prompt.waiting) this.options.push('walls.onTvState', { tvKey, state: 'awaiting_authorization' })
    const isNews = prompt.phase === 'token_waiting_for_approval' && !entry.hasAsked
    entry.hasAsked ||= isNews
    const isAwaited = Boolean(this.awaited.get(tvKey))
    this.questions.heard(tvKey, prompt, isNews || isAwaited || tvKey === this.connectedKey)
  }

  private setState(entry: PoolEntry, state: TvConnectionState): void {
    const { tvKey, stats } = entry
    if (state === 'connecting' || state === 'awaiting_authorization') entry.heardAt = this.now()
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
    entry.hasAsked = false
    // Others may have changed its library meanwhile.
    entry.thumbnails.clear()
    this.options.push('walls.onArtChanged', { tvKey })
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
    if (event === 'image_added' || DELETED_EVENTS.includes(event)) {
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
    const [oldest] = thumbnails.keys()
    if (thumbnails.size > KEPT_THUMBNAILS) thumbnails.delete(oldest!)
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
