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
import { defaultPoolTimeLimits, type PoolTimeLimits } from '../timeLimits'
import { notConnectedError } from '../tvErrors'
import type { ConnectionStats } from './diagnostics/connectionStats'
import { ReconnectingTv } from './reconnectingTv'
import type { TvConnection, TvConnectionEvent } from './tvConnection'
import type { WakeOnLanService } from './wakeOnLanService'
import type { WakeReason } from '../wakeReason'
import { AllowPromptsInWindow } from './pairing/allowPromptsInWindow'
import { isSameTv, tvKeyOf, type TvKey } from '../../../shared/tvKeys'

export interface TvConnectionPoolOptions {
  makeConnection(onEvent: (...event: TvConnectionEvent) => void): TvConnection
  wake: WakeOnLanService['wake']
  push: Pushes['toMainOrOnboardingWindow']
  /** Called when the state of any TV's connection changes. */
  stateChanged?(): void
  /** Called when the user opens another TV's screen, or when the state of the connection to this TV changes. */
  connectedTvChanged?(change: TvConnectionChange): void
  /** Called when a TV has been connected. */
  tvConnected?(connection: TvConnection): void
  /** Asks a connected TV whether it hangs upright or sideways, and saves the answer. See `TvOrientations`. */
  updateOrientation?(connection: TvConnection): Promise<void>
  /**
   * Returns the preview that Orvella has made of a piece, or null if there is none. TVs return only a part of an upright
   * picture as its thumbnail, so the preview is shown instead.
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
  model: unknown
  state: TvConnectionState
  orientation: Orientation | null
  retryingInMs: number | null
}

export interface PoolReachOptions {
  /** Called when the TV shows the question whether to allow Orvella. */
  onQuestion?: () => void
  /** Cancels `reach`: it then stops waking the TV, and rejects at once. */
  signal?: AbortSignal
}

/**
 * Keeps one connection to each saved TV, which all work on that TV uses. `ReconnectingTv` reconnects lost TVs and wakes
 * those that are off. The methods find a TV only by its saved key, which `TvConnections.keyOf` returns for any record.
 */
export class TvConnectionPool {
  private readonly tvs = new Map<TvKey, ReconnectingTv>()
  private readonly limits: PoolTimeLimits
  private readonly now: () => number
  private pollTimer: NodeJS.Timeout | undefined
  private wakeTimer: NodeJS.Timeout | undefined
  private startedAt: number
  /** The TV whose screen was last open in the window. It may be off. Null if there is none. */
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
   * no longer saved. TVs without an address are left out.
   */
  setSavedTvs = (savedTvs: readonly TvRecord[]): void => {
    if (this.hasEnded) return
    const wanted = new Map(savedTvs.filter(({ ip }) => ip).map((tv) => [tvKeyOf(tv)!, { ...tv }]))
    const renamed = (tv: TvRecord) =>
      [...wanted].find(([tvKey, other]) => !this.tvs.has(tvKey) && isSameTv(other, tv))?.[1]
    for (const pooled of [...this.tvs.values()]) {
      const tv = wanted.get(pooled.tvKey) ?? renamed(pooled.tv)
      if (tv) this.updateAndReconnectIfMoved(pooled, tv)
      else this.remove(pooled)
    }
    for (const [tvKey, tv] of wanted) if (!this.tvs.has(tvKey)) this.addAndConnect(tvKey, tv)
    if (this.tvs.size === 0) this.stopPolling()
    else this.pollTimer ??= setInterval(() => this.makeWindowReadShownArt(), this.limits.artPoll)
  }

  status(): PooledTvStatus[] {
    return [...this.tvs.values()].map(({ tvKey, connection }) => ({
      tvKey,
      state: connection.connectionState,
    }))
  }

  stateOf(tvKey: TvKey): TvConnectionState {
    return this.tvs.get(tvKey)?.connection.connectionState ?? 'disconnected'
  }

  /** Makes one attempt to connect a TV, or none if the TV has refused Orvella. Never wakes the TV. */
  async connectOnce(tvKey: TvKey): Promise<void> {
    await this.findOrThrow(tvKey).connectOnce()
  }

  /**
   * Connects the disconnected TVs among `tvKeys` now, or all disconnected TVs if `tvKeys` is missing. TVs that are off
   * stay off, and TVs that have refused Orvella stay disconnected. Does nothing if the computer has just woken up: all
   * TVs are then connected as soon as its network is ready.
   */
  connectOfflineTvs(tvKeys?: readonly TvKey[]): void {
    if (this.wakeTimer) return
    const wanted = this.getOfflineTvs().filter(({ tvKey }) => !tvKeys || tvKeys.includes(tvKey))
    for (const tv of wanted) tv.connectOnceKeepingSearchLimit().catch(() => {})
  }

  /** Renews all connections after the computer has slept, because the old ones are dead even if they seem open. */
  reconnectAfterSleep(): void {
    this.startedAt = this.now()
    for (const { connection } of this.tvs.values()) connection.dropConnection()
    this.connectOfflineTvsSoon()
  }

  /**
   * Connects all disconnected TVs after a pause. This is called several times when the computer wakes up, and each call
   * restarts the pause.
   */
  connectOfflineTvsSoon(): void {
    clearTimeout(this.wakeTimer)
    this.wakeTimer = setTimeout(() => {
      this.wakeTimer = undefined
      this.connectNow(this.getOfflineTvs())
    }, this.limits.afterComputerWakes)
  }

  /** Connects several TVs, like `reach`. Resolves when each of them is connected or can't be reached. */
  async tryToReachAll(tvKeys: readonly TvKey[], reason: WakeReason | null): Promise<void> {
    await Promise.allSettled(tvKeys.map((tvKey) => this.reach(tvKey, reason)))
  }

  /** Asks the connected TVs among `tvKeys` how they hang. Call this before pictures are made for them. */
  async updateOrientations(tvKeys: readonly TvKey[]): Promise<void> {
    await Promise.all(tvKeys.map((tvKey) => this.tvs.get(tvKey)?.updateOrientation()))
  }

  /**
   * Connects the TV, and wakes it if there is a reason. Resolves when the TV is connected, and rejects if it doesn't
   * answer or allow Orvella in time, or if it isn't saved any more.
   */
  async reach(tvKey: TvKey, reason: WakeReason | null, options: PoolReachOptions = {}): Promise<void> {
    await this.findOrThrow(tvKey).reach(reason, options)
  }

  /** What the window tells the user about the TVs' Allow questions now. */
  get shownPrompt(): TvAuthorizationPrompt | null {
    return this.allowPrompts.shown
  }

  /** Hides the prompt that the user has closed, and shows the next one. The TV can still allow Orvella. */
  hideShownPrompt(): void {
    this.allowPrompts.hideShown()
  }

  /** Shows the prompt of a TV that the user is adding, and that therefore isn't in the pool yet. */
  showPromptOfNewTv(tv: TvRecord, prompt: TvAuthorizationPrompt): void {
    const tvKey = tvKeyOf(tv) ?? ''
    if (prompt.phase === 'authorization_complete') this.allowPrompts.withdrawQuestion(tvKey, true)
    else this.allowPrompts.showOrRememberIfQuestion(tvKey, prompt, true)
  }

  /** The connection to the TV whose screen was last open in the window, or null if there is none. */
  get connectedTv(): TvConnection | null {
    return this.tvs.get(this.connectedKey ?? '')?.connection ?? null
  }

  /** Sets the TV whose screen was last open in the window; null means none. This neither opens nor closes connections. */
  setLastOpenedTv(tvKey: TvKey | null): void {
    this.connectedKey = tvKey
    this.reportConnectedTv()
  }

  /** The connection to a TV, or null while it isn't connected. */
  getConnectionIfReady(tvKey: TvKey): { connection: TvConnection; tv: TvRecord } | null {
    const pooled = this.tvs.get(tvKey)
    return pooled?.isConnected ? { connection: pooled.connection, tv: pooled.tv } : null
  }

  /** Whether a saved TV is off, as far as the host knows. False for a TV that has refused Orvella. */
  seemsOff(tvKey: TvKey): boolean {
    const { connection, tv } = this.tvs.get(tvKey) ?? {}
    return connection?.connectionState === 'disconnected' && !connection.hasRefused(tv!)
  }

  /** Whether a TV was on since Orvella was started, or since the computer woke up last. */
  wasOnSinceStartOrComputerSleep(tvKey: TvKey): boolean {
    return this.tvs.get(tvKey)?.wasOnSinceStartOrComputerSleep ?? false
  }

  /** Asks the TV what it shows. Null if the TV isn't connected. */
  async getCurrentArt(tvKey: TvKey): Promise<PooledTvArt | null> {
    return this.tvs.get(tvKey)?.readShownArtIfConnected() ?? null
  }

  diagnostics(): TvPoolDiagnostics[] {
    return [...this.tvs.values()].map((tv) => tv.diagnostics())
  }

  /** Closes all connections for good. */
  disconnectAll(): void {
    this.hasEnded = true
    clearTimeout(this.wakeTimer)
    for (const tv of [...this.tvs.values()]) this.remove(tv)
    this.stopPolling()
  }

  private findOrThrow(tvKey: TvKey): ReconnectingTv {
    const pooled = this.tvs.get(tvKey)
    if (!pooled) throw notConnectedError()
    return pooled
  }

  private addAndConnect(tvKey: TvKey, tv: TvRecord): void {
    const pooled = new ReconnectingTv(tvKey, tv, {
      options: this.options,
      limits: this.limits,
      now: this.now,
      allowPrompts: this.allowPrompts,
      startedAt: () => this.startedAt,
      isLastOpened: ({ tvKey }) => tvKey === this.connectedKey,
      connectionChanged: (...changed) => this.reportChange(...changed),
    })
    this.tvs.set(tvKey, pooled)
    this.connectNow([pooled])
  }

  private updateAndReconnectIfMoved(pooled: ReconnectingTv, tv: TvRecord): void {
    const hasMoved = tv.ip !== pooled.tv.ip
    pooled.tv = tv
    this.rename(pooled, tvKeyOf(tv)!)
    if (!hasMoved) return
    pooled.connection.dropConnection()
    this.connectNow([pooled])
  }

  /**
   * Changes a TV's key. A TV that was added by its address gets its device id as its key when it is first connected.
   */
  private rename(pooled: ReconnectingTv, tvKey: TvKey): void {
    const before = pooled.tvKey
    if (tvKey === before) return
    pooled.tvKey = tvKey
    this.tvs.delete(before)
    this.tvs.set(tvKey, pooled)
    if (before === this.connectedKey) this.setLastOpenedTv(tvKey)
    this.options.push('walls.onTvState', { tvKey: before, state: 'removed' })
    this.options.push('walls.onTvState', { tvKey, state: pooled.connection.connectionState })
  }

  private remove(pooled: ReconnectingTv): void {
    const { tvKey } = pooled
    this.tvs.delete(tvKey)
    pooled.disconnectForGood()
    this.options.push('walls.onTvState', { tvKey, state: 'removed' })
    if (tvKey === this.connectedKey) this.reportConnectedTv()
  }

  private reportChange({ tvKey }: ReconnectingTv, change: TvConnectionChange): void {
    this.options.push('walls.onTvState', { tvKey, state: change.state })
    if (tvKey === this.connectedKey) this.options.connectedTvChanged?.(change)
    this.options.stateChanged?.()
  }

  private reportConnectedTv(): void {
    const { connectedTv } = this
    const { connectionState: state = 'disconnected', currentTv: tv = null } = connectedTv ?? {}
    this.options.connectedTvChanged?.({ state, tv, tvKey: connectedTv?.getLastTvKey() ?? null })
  }

  private getOfflineTvs(): ReconnectingTv[] {
    return [...this.tvs.values()].filter(({ connection }) => connection.state === 'off')
  }

  private connectNow(tvs: readonly ReconnectingTv[]): void {
    // If a TV can't be connected, `ReconnectingTv` tries again later.
    for (const tv of tvs) tv.connectOnce().catch(() => {})
  }

  private makeWindowReadShownArt(): void {
    for (const tvKey of this.tvs.keys()) this.options.push('walls.onArtChanged', { tvKey })
  }

  private stopPolling(): void {
    clearInterval(this.pollTimer)
    this.pollTimer = undefined
  }
}
