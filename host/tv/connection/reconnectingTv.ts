import type {
  PooledTvArt,
  TvAuthorizationPrompt,
  TvConnectionChange,
  TvRecord,
} from '../../../shared/bridge/tv'
import { rejectionOnLaterAbort } from '../../../shared/rejectionOnLaterAbort'
import type { TvKey } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import { ShownArt } from '../art/shownArt'
import type { PoolTimeLimits } from '../timeLimits'
import { notConnectedError, TvUnreachableError } from '../tvErrors'
import { allowsWaking, type WakeReason } from '../wakeReason'
import type { AllowPromptsInWindow } from './pairing/allowPromptsInWindow'
import { ConnectionStats } from './diagnostics/connectionStats'
import { connectRepeatedly } from './connectRepeatedly'
import type { TvConnection, TvConnectionEvent } from './tvConnection'
import type { PoolReachOptions, TvConnectionPoolOptions, TvPoolDiagnostics } from './tvConnectionPool'

/** A TV's last messages may arrive this long after it has been switched off. */
const LATE_MESSAGE_MS = 1000

/**
 * A search sends requests to all addresses in the home network, so a TV that is off must not cause searches all day.
 */
const MAX_SEARCHES = 4

interface PooledTvContext {
  options: TvConnectionPoolOptions
  limits: PoolTimeLimits
  now: () => number
  allowPrompts: AllowPromptsInWindow
  /** When Orvella was started, or when the computer woke up last. */
  startedAt(): number
  isLastOpened(tv: ReconnectingTv): boolean
  connectionChanged(tv: ReconnectingTv, change: TvConnectionChange): void
}

/**
 * A saved TV with its connection. Reconnects the TV automatically, unless it has refused Orvella. Only `reach` wakes
 * the TV, and only if its caller has a reason.
 */
export class ReconnectingTv {
  readonly connection: TvConnection
  private readonly shownArt: ShownArt
  private readonly stats: ConnectionStats
  /** True once the TV is no longer saved. Its late events must not affect another TV with the same key. */
  private isRemoved = false
  /** Runs only while the connection is off. */
  private reconnectTimer: NodeJS.Timeout | undefined
  /** How often in a row the TV was lost or couldn't be connected. The pause before the next attempt depends on it. */
  private failures = 0
  /** How many more times Orvella searches for the TV at other addresses by itself. */
  private searchesLeft = MAX_SEARCHES
  /** True if the user has been told about the TV's Allow question since the TV was last connected. */
  private wasUserTold = false
  /** How many callers of `reach` are waking the TV now. */
  private wakers = 0
  /** When the TV was last certainly on. */
  private lastOnAt = 0

  constructor(
    public tvKey: TvKey,
    public tv: TvRecord,
    private readonly context: PooledTvContext,
  ) {
    const { options, limits, now } = context
    this.connection = options.makeConnection((...event) => {
      if (!this.isRemoved) this.handleEvent(event)
    })
    this.shownArt = new ShownArt({
      connection: this.connection,
      orvellaPreview: options.orvellaPreview,
      limits,
    })
    this.stats = new ConnectionStats(now)
  }

  get isConnected(): boolean {
    return this.connection.state === 'ready'
  }

  /** Whether the TV was on since Orvella was started, or since the computer woke up last. */
  get wasOnSinceStartOrComputerSleep(): boolean {
    return this.lastOnAt > this.context.startedAt()
  }

  async readShownArtIfConnected(): Promise<PooledTvArt | null> {
    return this.isConnected ? this.shownArt.read() : null
  }

  /** If the TV is connected, asks it how it hangs. */
  async updateOrientation(): Promise<void> {
    if (this.isConnected) await this.context.options.updateOrientation?.(this.connection)
  }

  /** Makes one attempt to connect the TV, or none if the TV has refused Orvella. Never wakes the TV. */
  connectOnce(onQuestion?: () => void): Promise<void> {
    this.searchesLeft = MAX_SEARCHES
    return this.connectOnceKeepingSearchLimit(onQuestion)
  }

  /** Like `connectOnce`, but doesn't reset `searchesLeft`, so that frequent calls don't cause searches all day. */
  connectOnceKeepingSearchLimit(onQuestion?: () => void): Promise<void> {
    this.failures = 0
    return this.connectUnlessRefused(onQuestion)
  }

  /**
   * Connects the TV, and wakes it if there is a reason. Resolves when the TV is connected, and rejects if it doesn't
   * answer or allow Orvella in time.
   */
  async reach(reason: WakeReason | null, { onQuestion, signal }: PoolReachOptions): Promise<void> {
    const { connection } = this
    if (this.isConnected) {
      const askedAt = this.context.now()
      await this.updateOrientation()
      if (this.lastOnAt <= askedAt) await connection.dropIfGone()
      if (this.isRemoved) throw notConnectedError()
      if (this.isConnected) return
    }
    signal?.throwIfAborted()
    // If the TV was on after the user's click, it was switched off on purpose since then, so it isn't woken.
    const mayWake = allowsWaking(reason, this.tvKey) && this.lastOnAt < reason.since + LATE_MESSAGE_MS
    const stopWaking = mayWake ? this.wakeAndSearch(reason) : () => {}
    try {
      const connected = connectRepeatedly(connection, {
        connect: () => this.connectOnce(onQuestion),
        mayTryAgain: (failure, triedForMs) => !signal?.aborted && this.mayTryAgain(failure, triedForMs),
        firstPauseMs: this.context.limits.look,
      })
      await (signal ? Promise.race([connected, rejectionOnLaterAbort(signal)]) : connected)
    } finally {
      stopWaking()
    }
    await this.updateOrientation()
  }

  diagnostics(): TvPoolDiagnostics {
    const { tvKey, tv, connection, failures, stats } = this
    return {
      tvKey,
      name: tvNameOf(tv),
      ip: tv.ip,
      model: tv.modelName || null,
      state: connection.connectionState,
      orientation: tv.orientation ?? null,
      retryingInMs: this.isConnected ? null : this.reconnectPauseAfter(failures),
      ...stats.summary(),
    }
  }

  /** Call this when the TV is no longer saved. Also withdraws what the window says about its Allow question. */
  disconnectForGood(): void {
    this.isRemoved = true
    clearTimeout(this.reconnectTimer)
    this.connection.disconnectForGood()
    this.context.allowPrompts.withdrawQuestion(this.tvKey, true)
  }

  /** Wakes the TV, and searches for it at other addresses, until the returned function is called. */
  private wakeAndSearch(reason: WakeReason): () => void {
    const { connection, tv, tvKey } = this
    const { options, limits, allowPrompts } = this.context
    this.wakers += 1
    allowPrompts.showQuestionEvenIfClosed(tvKey)
    // The channel to a TV that is asleep looks open, but the TV may not answer there.
    if (connection.state === 'asleep') connection.dropConnection()
    const stopPackets = options.wake(tv, reason)
    // Searches again and again, because the TV may have been asleep during the last search.
    const search = setInterval(
      () => connection.state === 'checking' && options.lookElsewhere?.(),
      limits.lookElsewhere,
    )
    return () => {
      this.wakers -= 1
      stopPackets()
      clearInterval(search)
    }
  }

  /** Whether `reach` makes another attempt. */
  private mayTryAgain(failure: Error, triedForMs: number): boolean {
    const { connection, wakers } = this
    const { limits, now, startedAt } = this.context
    if (this.isRemoved || connection.hasRefused(this.tv)) return false
    if (connection.state === 'asleep') return false
    // The computer's network may not be ready yet.
    if (wakers === 0 && now() < startedAt() + limits.startUp) return true
    const isUnreachable = failure instanceof TvUnreachableError
    // Gives up on a TV that is off, unless a caller is waking it. A TV that was on a moment ago doesn't count as off,
    // because it may only be restarting its art application.
    const isOff = isUnreachable && now() > this.lastOnAt + limits.reach
    if (isOff && wakers === 0) return false
    const isSilent = isUnreachable && !failure.isConnectionRefused
    return triedForMs < (isSilent ? limits.silence : limits.reach)
  }

  private connectUnlessRefused(onQuestion?: () => void): Promise<void> {
    const { connection, tv } = this
    if (!connection.hasRefused(tv)) return connection.connect(tv, onQuestion)
    this.searchAndReconnectLater()
    return Promise.reject(notConnectedError())
  }

  private searchAndReconnectLater(): void {
    clearTimeout(this.reconnectTimer)
    this.failures += 1
    // Searches for the TV at other addresses, because its address may have changed after a power cut.
    const isOutOfReach = this.connection.failure instanceof TvUnreachableError
    if (isOutOfReach && this.failures >= 3 && this.searchesLeft > 0) {
      this.searchesLeft -= 1
      this.context.options.lookElsewhere?.()
    }
    this.reconnectTimer = setTimeout(() => {
      this.connectUnlessRefused().catch(() => {})
    }, this.reconnectPauseAfter(this.failures))
  }

  private reconnectPauseAfter(failures: number): number {
    const { longestReconnect, reconnect } = this.context.limits
    return Math.min(longestReconnect, reconnect * 2 ** Math.max(failures - 1, 0))
  }

  private handleEvent(event: TvConnectionEvent): void {
    if (event[0] === 'connection-change') {
      this.handleConnectionChange(event[1])
    } else if (event[0] === 'authorization-prompt') {
      this.handlePrompt(event[1])
    } else {
      if (this.isConnected) this.lastOnAt = this.context.now()
      const change = this.shownArt.noticeArtChange(event[1])
      if (change) this.context.options.push('walls.onArtChanged', { tvKey: this.tvKey, ...change })
    }
  }

  /**
   * Tells the user about a TV's Allow question. If the TV's screen was last open in the window, or a caller of `reach` is
   * waiting for the TV, the user is told at each attempt. Otherwise, the user is told only once.
   */
  private handlePrompt(prompt: TvAuthorizationPrompt): void {
    const { allowPrompts, isLastOpened } = this.context
    if (prompt.phase === 'authorization_complete') {
      return allowPrompts.withdrawQuestion(this.tvKey, false)
    }
    allowPrompts.showOrRememberIfQuestion(this.tvKey, prompt, this.wakers > 0 || isLastOpened(this))
    this.tellOfNewQuestion()
  }

  /**
   * Tells the user once that the TV is asking. Checks the connection's state, because there can be a prompt before it
   * is certain that the TV is asking.
   */
  private tellOfNewQuestion(): void {
    if (this.connection.state === 'asking')
      this.wasUserTold ||= this.context.allowPrompts.ensureQuestionWasShown(this.tvKey)
  }

  private handleConnectionChange(change: TvConnectionChange): void {
    const { connection, stats } = this
    clearTimeout(this.reconnectTimer)
    if (this.isConnected || connection.state === 'asleep') this.lastOnAt = this.context.now()
    stats.recordStateChange(this.isConnected)
    if (connection.failure) stats.lastError = connection.failure.message
    this.context.connectionChanged(this, change)
    this.tellOfNewQuestion()
    if (this.isConnected) this.handleConnected()
    if (connection.state === 'off') this.searchAndReconnectLater()
  }

  private handleConnected(): void {
    this.failures = 0
    this.searchesLeft = MAX_SEARCHES
    this.wasUserTold = false
    this.context.allowPrompts.withdrawQuestion(this.tvKey, true)
    // The TV's pieces may have changed while it wasn't connected.
    this.shownArt.forgetThumbnails()
    this.context.options.push('walls.onArtChanged', { tvKey: this.tvKey })
    this.context.options.tvConnected?.(this.connection)
    void this.updateOrientation()
  }
}
