import type { Orientation } from '../../../shared/bridge/pictures'
import type {
  PooledTvArt,
  PooledTvStatus,
  TvAuthorizationPrompt,
  TvConnectionChange,
  TvConnectionState,
  TvRecord,
} from '../../../shared/bridge/tv'
import type { Pushes } from '../../window/pushes'
import { ShownArt } from '../art/shownArt'
import { defaultPoolTimeLimits, type PoolTimeLimits } from '../timeLimits'
import { notConnectedError, TvUnreachableError } from '../tvErrors'
import { ConnectionStats } from './connectionStats'
import { connectRepeatedly } from './connectRepeatedly'
import type { TvConnection, TvConnectionEvent } from './tvConnection'
import type { WakeOnLanService } from './wakeOnLanService'
import type { WakeReason } from '../wakeReason'
import { AllowPromptsInWindow } from './allowPromptsInWindow'
import { isSameTv, tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'

/** A TV's last messages may arrive this long after it has been switched off. */
const LATE_MESSAGE_MS = 1000

export interface TvConnectionPoolOptions {
  makeConnection(onEvent: (...event: TvConnectionEvent) => void): TvConnection
  wake: WakeOnLanService['wake']
  push: Pushes['toActiveWindow']
  /** Called when the state of any TV's connection changes. */
  stateChanged?(): void
  /** Called when another TV is selected in the window, or when the state of the selected TV's connection changes. */
  connectedTvChanged?(change: TvConnectionChange): void
  /** Asks a connected TV how it hangs, and saves the answer. See `TvOrientations`. */
  updateOrientation?(connection: TvConnection): Promise<void>
  /**
   * Returns the preview that Orvella has made of a piece, or null if there is none. TVs that hang upright return only a
   * part of the picture as its thumbnail, so the preview is shown instead.
   */
  orvellaPreview?(connection: TvConnection, contentId: string): Promise<string | null>
  /**
   * Searches the home for saved TVs that have got a new address. If a TV is found, `setSavedTvs` is called with the new
   * address. Does nothing while such a search is running.
   */
  lookElsewhere?(): void
  limits?: Partial<PoolTimeLimits>
  now?: () => number
}

export interface TvPoolDiagnostics extends ReturnType<ConnectionStats['summary']> {
  tvKey: TvKey
  name: string
  ip: string
  model: string | null
  state: TvConnectionState
  orientation: Orientation | null
  retryingInMs: number | null
}

interface PoolEntry {
  tvKey: TvKey
  tv: TvRecord
  connection: TvConnection
  /** Runs only while the connection is off. */
  reconnectTimer: NodeJS.Timeout | undefined
  /** How often in a row the TV was lost or couldn't be connected. The pause before the next attempt depends on it. */
  failures: number
  /** True if the user has been told about the TV's Allow question since the TV was last connected. */
  hasAsked: boolean
  /** How many callers of `reach` are waking the TV now. */
  wakers: number
  /** When the TV was last certainly on. */
  lastOnAt: number
  shownArt: ShownArt
  stats: ConnectionStats
}

export interface PoolReachOptions {
  /** Called when the TV shows the question whether to allow Orvella. */
  onQuestion?: () => void
}

/**
 * Keeps one connection to each saved TV, which all work on that TV uses. Reconnects lost TVs automatically, unless they
 * have refused Orvella. Only `reach` wakes TVs, and only if its caller has a reason.
 */
export class TvConnectionPool {
  private readonly entries = new Map<TvKey, PoolEntry>()
  private readonly limits: PoolTimeLimits
  private readonly now: () => number
  private pollTimer: NodeJS.Timeout | undefined
  private wakeTimer: NodeJS.Timeout | undefined
  private startedAt: number
  /** The TV that is selected in the window. Null if none is selected. */
  private connectedKey: TvKey | null = null
  private readonly allowPrompts: AllowPromptsInWindow
  private hasEnded = false

  constructor(private readonly options: TvConnectionPoolOptions) {
    this.limits = { ...defaultPoolTimeLimits, ...options.limits }
    this.now = options.now ?? Date.now
    this.startedAt = this.now()
    this.allowPrompts = new AllowPromptsInWindow((prompt) =>
      options.push('tvConnection.onAuthorizationPrompt', prompt),
    )
  }

  /**
   * Call this when the saved TVs have changed. Connects new TVs and those with a new address, and removes TVs that are
   * no longer saved.
   */
  setSavedTvs = (savedTvs: readonly TvRecord[]): void => {
    if (this.hasEnded) return
    const wanted = new Map(savedTvs.filter(({ ip }) => ip).map((tv) => [tvKeyOf(tv)!, { ...tv }]))
    const renamed = (tv: TvRecord) =>
      [...wanted].find(([tvKey, other]) => !this.entries.has(tvKey) && isSameTv(other, tv))?.[1]
    for (const entry of [...this.entries.values()]) {
      const tv = wanted.get(entry.tvKey) ?? renamed(entry.tv)
      if (tv) this.update(entry, tv)
      else this.remove(entry)
    }
    for (const [tvKey, tv] of wanted) if (!this.entries.has(tvKey)) this.add(tvKey, tv)
    if (this.entries.size === 0) this.stopPolling()
    else this.pollTimer ??= setInterval(() => this.pollArt(), this.limits.artPoll)
  }

  status(): PooledTvStatus[] {
    return [...this.entries.values()].map(({ tvKey, connection }) => ({
      tvKey,
      state: connection.connectionState,
    }))
  }

  /**
   * The state of a TV's connection. Unlike `connectionState`, it is "connecting" while the TV hasn't said yet whether it
   * lets Orvella in. So "awaiting_authorization" always means that the TV shows its Allow question.
   */
  stateOf(tvKey: TvKey): TvConnectionState {
    const { connection } = this.entries.get(tvKey) ?? {}
    return connection?.state === 'waiting' ? 'connecting' : (connection?.connectionState ?? 'disconnected')
  }

  /** Makes one attempt to connect a TV, and never wakes it. */
  async connectOnce(tvKey: TvKey): Promise<void> {
    const entry = this.entries.get(tvKey)
    if (!entry) throw notConnectedError()
    entry.failures = 0
    await this.connect(entry)
  }

  /**
   * Connects the disconnected TVs among `tvKeys` now, or all disconnected TVs if `tvKeys` is missing. TVs that are off
   * stay off, and TVs that have refused Orvella stay disconnected.
   */
  connectOfflineTvs(tvKeys?: readonly TvKey[]): void {
    this.connectNow(this.offline().filter(({ tvKey }) => !tvKeys || tvKeys.includes(tvKey)))
  }

  /** Renews all connections after the computer has slept, because the old ones are dead even if they seem open. */
  reconnectAfterSleep(): void {
    this.startedAt = this.now()
    for (const { connection } of this.entries.values()) connection.dropConnection()
    this.connectOfflineTvsSoon()
  }

  /**
   * Connects all disconnected TVs after a pause. This is called several times when the computer wakes up, and each call
   * restarts the pause.
   */
  connectOfflineTvsSoon(): void {
    clearTimeout(this.wakeTimer)
    this.wakeTimer = setTimeout(() => this.connectNow(this.offline()), this.limits.afterComputerWakes)
  }

  /** Connects several TVs, like `reach`. Resolves when each of them is connected or can't be reached. */
  async reachAll(tvKeys: readonly TvKey[], reason: WakeReason | null): Promise<void> {
    await Promise.allSettled(tvKeys.map((tvKey) => this.reach(tvKey, reason)))
  }

  /** Asks the connected TVs among `tvKeys` how they hang. Call this before pictures are made for them. */
  async updateOrientations(tvKeys: readonly TvKey[]): Promise<void> {
    const { updateOrientation = async () => {} } = this.options
    const connected = tvKeys.flatMap((tvKey) => this.getConnection(tvKey)?.connection ?? [])
    await Promise.all(connected.map(updateOrientation))
  }

  /**
   * Connects the TV, and wakes it if there is a reason. Resolves when the TV is connected, and rejects if it doesn't
   * answer or allow Orvella in time, or if it isn't saved any more.
   */
  async reach(tvKey: TvKey, reason: WakeReason | null, { onQuestion }: PoolReachOptions = {}): Promise<void> {
    const entry = this.entries.get(tvKey)
    if (!entry) throw notConnectedError()
    const { connection } = entry
    if (connection.state === 'ready') {
      const askedAt = this.now()
      await this.updateOrientations([tvKey])
      if (entry.lastOnAt <= askedAt) await connection.dropIfGone()
      if (this.getConnection(entry.tvKey)) return
      if (!this.has(entry)) throw notConnectedError()
    }
    // If the TV was on after the user's click, it was switched off on purpose since then, so it isn't woken.
    const mayWake = reason && entry.lastOnAt < reason.since + LATE_MESSAGE_MS
    const stopWaking = mayWake ? this.wake(entry, reason) : () => {}
    try {
      await connectRepeatedly(connection, {
        connect: () => {
          entry.failures = 0
          return this.connect(entry, onQuestion)
        },
        mayTryAgain: (failure, triedForMs) => this.mayTryAgain(entry, failure, triedForMs),
        pauseMs: this.limits.look,
      })
    } finally {
      stopWaking()
    }
    await this.updateOrientations([entry.tvKey])
  }

  /** Wakes the TV, and searches for it at other addresses, until the returned function is called. */
  private wake(entry: PoolEntry, reason: WakeReason): () => void {
    const { connection, tv, tvKey } = entry
    entry.wakers += 1
    this.allowPrompts.showAgain(tvKey)
    // The channel to a TV that is asleep looks open, but the TV may not answer there.
    if (connection.state === 'asleep') connection.dropConnection()
    const stopPackets = this.options.wake(tv, reason)
    // Searches again and again, because the TV may have been asleep during the last search.
    const search = setInterval(
      () => connection.state === 'checking' && this.options.lookElsewhere?.(),
      this.limits.lookElsewhere,
    )
    return () => {
      entry.wakers -= 1
      stopPackets()
      clearInterval(search)
    }
  }

  /** Whether `reach` makes another attempt. */
  private mayTryAgain(entry: PoolEntry, failure: Error, triedForMs: number): boolean {
    const { limits } = this
    if (!this.has(entry) || entry.connection.hasRefused(entry.tv)) return false
    if (entry.connection.state === 'asleep') return false
    // The computer's network may not be ready yet.
    if (entry.wakers === 0 && this.now() < this.startedAt + limits.startUp) return true
    const isUnreachable = failure instanceof TvUnreachableError
    // The TV is off, and nobody wakes it. A TV that was on a moment ago may only be restarting its art application.
    const isOff = isUnreachable && this.now() > entry.lastOnAt + limits.reach
    if (isOff && entry.wakers === 0) return false
    const isSilent = isUnreachable && !failure.isConnectionRefused
    return triedForMs < (isSilent ? limits.silence : limits.reach)
  }

  /** What the window tells the user about the TVs' Allow questions now. */
  get shownPrompt(): TvAuthorizationPrompt | null {
    return this.allowPrompts.shown
  }

  /** Call this when the user has closed the prompt. */
  closePrompt(): void {
    this.allowPrompts.close()
  }

  /** Shows the prompt of a TV that the user is adding, and that therefore isn't in the pool yet. */
  showPromptOfNewTv(tv: TvRecord, prompt: TvAuthorizationPrompt): void {
    const tvKey = tvKeyOf(tv) ?? ''
    if (prompt.phase === 'authorization_complete') this.allowPrompts.withdraw(tvKey, true)
    else this.allowPrompts.showOrRemember(tvKey, prompt, true)
  }

  /** The connection to the TV that is selected in the window, or null if none is selected. */
  get connectedTv(): TvConnection | null {
    return this.entries.get(this.connectedKey ?? '')?.connection ?? null
  }

  /** Sets which TV is selected in the window; null means none. This neither opens nor closes connections. */
  setConnectedTv(tvKey: TvKey | null): void {
    this.connectedKey = tvKey
    this.tellConnectedTv()
  }

  /** The connection to a TV, or null while it isn't connected. */
  getConnection(tvKey: TvKey): { connection: TvConnection; tv: TvRecord } | null {
    const entry = this.entries.get(tvKey)
    return entry?.connection.state === 'ready' ? { connection: entry.connection, tv: entry.tv } : null
  }

  /** Whether a saved TV is off, as far as the host knows. False for a TV that has refused Orvella. */
  isOff(tvKey: TvKey): boolean {
    const { connection, tv } = this.entries.get(tvKey) ?? {}
    return connection?.connectionState === 'disconnected' && !connection.hasRefused(tv!)
  }

  async getCurrentArt(tvKey: TvKey): Promise<PooledTvArt | null> {
    const entry = this.entries.get(tvKey)
    if (entry?.connection.state !== 'ready') return null
    return entry.shownArt.read()
  }

  diagnostics(): TvPoolDiagnostics[] {
    return [...this.entries.values()].map(({ tvKey, tv, connection, failures, stats }) => ({
      tvKey,
      name: tvNameOf(tv),
      ip: tv.ip,
      model: tv.modelName || null,
      state: connection.connectionState,
      orientation: tv.orientation ?? null,
      retryingInMs: connection.state === 'ready' ? null : this.waitAfter(failures),
      ...stats.summary(),
    }))
  }

  /** Closes all connections for good. */
  disconnectAll(): void {
    this.hasEnded = true
    clearTimeout(this.wakeTimer)
    for (const entry of [...this.entries.values()]) this.remove(entry)
    this.stopPolling()
  }

  // Adding and removing TVs

  private add(tvKey: TvKey, tv: TvRecord): void {
    const connection = this.options.makeConnection((...event) => {
      if (this.has(entry)) this.handleEvent(entry, event)
    })
    const entry: PoolEntry = {
      tvKey,
      tv,
      connection,
      reconnectTimer: undefined,
      failures: 0,
      hasAsked: false,
      wakers: 0,
      lastOnAt: 0,
      shownArt: new ShownArt({
        connection,
        isUpright: () => (entry.tv.reportedOrientation ?? entry.tv.orientation) === 'portrait',
        orvellaPreview: this.options.orvellaPreview,
        limits: this.limits,
      }),
      stats: new ConnectionStats(this.now),
    }
    this.entries.set(tvKey, entry)
    this.connectNow([entry])
  }

  private update(entry: PoolEntry, tv: TvRecord): void {
    const hasMoved = tv.ip !== entry.tv.ip
    entry.tv = tv
    this.rename(entry, tvKeyOf(tv)!)
    if (!hasMoved) return
    entry.connection.dropConnection()
    this.connectNow([entry])
  }

  /** A TV that was added by its address gets its device id as its key once it has been connected. */
  private rename(entry: PoolEntry, tvKey: TvKey): void {
    const { tvKey: before, connection } = entry
    if (tvKey === before) return
    this.entries.delete(before)
    this.entries.set(tvKey, Object.assign(entry, { tvKey }))
    if (before === this.connectedKey) this.setConnectedTv(tvKey)
    this.options.push('walls.onTvState', { tvKey: before, state: 'removed' })
    this.options.push('walls.onTvState', { tvKey, state: connection.connectionState })
  }

  private remove(entry: PoolEntry): void {
    this.entries.delete(entry.tvKey)
    clearTimeout(entry.reconnectTimer)
    entry.connection.disconnect()
    this.allowPrompts.withdraw(entry.tvKey, true)
    this.options.push('walls.onTvState', { tvKey: entry.tvKey, state: 'removed' })
    if (entry.tvKey === this.connectedKey) this.tellConnectedTv()
  }

  private tellConnectedTv(): void {
    const { connectedTv } = this
    const { connectionState: state = 'disconnected', currentTv: tv = null } = connectedTv ?? {}
    this.options.connectedTvChanged?.({ state, tv, tvKey: connectedTv?.getTvKey() ?? null })
  }

  /** False for a removed entry. Its late events must not affect another entry with the same key. */
  private has(entry: PoolEntry): boolean {
    return this.entries.get(entry.tvKey) === entry
  }

  // Staying connected

  private offline(): PoolEntry[] {
    return [...this.entries.values()].filter(({ connection }) => connection.state === 'off')
  }

  private connectNow(entries: readonly PoolEntry[]): void {
    for (const entry of entries) {
      entry.failures = 0
      // `connectionChanged` handles a failure.
      this.connect(entry).catch(() => {})
    }
  }

  private connect(entry: PoolEntry, onQuestion?: () => void): Promise<void> {
    const { connection, tv } = entry
    if (!connection.hasRefused(tv)) return connection.connect(tv, onQuestion)
    this.reconnectLater(entry)
    return Promise.reject(notConnectedError())
  }

  private reconnectLater(entry: PoolEntry): void {
    clearTimeout(entry.reconnectTimer)
    entry.failures += 1
    // Searches for the TV at other addresses, because its address may have changed after a power cut. The searches end
    // after about six minutes.
    const isOutOfReach = entry.connection.failure instanceof TvUnreachableError
    if (isOutOfReach && entry.failures >= 3 && entry.failures <= 6) this.options.lookElsewhere?.()
    entry.reconnectTimer = setTimeout(() => {
      this.connect(entry).catch(() => {})
    }, this.waitAfter(entry.failures))
  }

  private waitAfter(failures: number): number {
    return Math.min(this.limits.longestReconnect, this.limits.reconnect * 2 ** Math.max(failures - 1, 0))
  }

  private handleEvent(entry: PoolEntry, event: TvConnectionEvent): void {
    if (event[0] === 'connection-change') {
      this.connectionChanged(entry, event[1])
    } else if (event[0] === 'authorization-prompt') {
      this.handlePrompt(entry, event[1])
    } else {
      if (entry.connection.state === 'ready') entry.lastOnAt = this.now()
      const change = entry.shownArt.changeAfter(event[1])
      if (change) this.options.push('walls.onArtChanged', { tvKey: entry.tvKey, ...change })
    }
  }

  /**
   * Tells the user about a TV's Allow question. If the TV is selected in the window, or a caller of `reach` is waiting
   * for it, the user is told at each attempt. Otherwise, the user is told only once.
   */
  private handlePrompt(entry: PoolEntry, prompt: TvAuthorizationPrompt): void {
    const { tvKey, connection } = entry
    if (prompt.phase === 'authorization_complete') {
      return this.allowPrompts.withdraw(tvKey, connection.state === 'ready')
    }
    this.allowPrompts.showOrRemember(tvKey, prompt, entry.wakers > 0 || tvKey === this.connectedKey)
    this.tellOfNewQuestion(entry)
  }

  /**
   * Tells the user once that the TV is asking. A prompt alone doesn't prove this, because there is already one while
   * Orvella waits for the TV's decision.
   */
  private tellOfNewQuestion(entry: PoolEntry): void {
    if (entry.connection.state === 'asking') entry.hasAsked ||= this.allowPrompts.showIfNew(entry.tvKey)
  }

  private connectionChanged(entry: PoolEntry, change: TvConnectionChange): void {
    const { tvKey, connection, stats } = entry
    clearTimeout(entry.reconnectTimer)
    if (connection.state === 'ready' || connection.state === 'asleep') entry.lastOnAt = this.now()
    stats.recordStateChange(connection.state === 'ready')
    if (connection.failure) stats.lastError = connection.failure.message
    this.options.push('walls.onTvState', { tvKey, state: change.state })
    if (tvKey === this.connectedKey) this.options.connectedTvChanged?.(change)
    this.options.stateChanged?.()
    this.tellOfNewQuestion(entry)
    if (connection.state === 'ready') this.authorized(entry)
    if (connection.state === 'off') this.reconnectLater(entry)
  }

  private authorized(entry: PoolEntry): void {
    const { tvKey } = entry
    entry.failures = 0
    entry.hasAsked = false
    // The TV's pieces may have changed while it wasn't connected.
    entry.shownArt.forgetThumbnails()
    this.options.push('walls.onArtChanged', { tvKey })
    void this.updateOrientations([tvKey])
  }

  // What the TVs show

  private pollArt(): void {
    for (const tvKey of this.entries.keys()) this.options.push('walls.onArtChanged', { tvKey })
  }

  private stopPolling(): void {
    clearInterval(this.pollTimer)
    this.pollTimer = undefined
  }
}
