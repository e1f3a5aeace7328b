import type { SavedTv } from '../../shared/bridge/settings'
import type { TvConnectionState, TvRecord } from '../../shared/bridge/tv'
import { tvKeyOf, type TvKey } from '../../shared/tvKeys'
import type { AppSettingsService } from '../storage/appSettingsService'
import { savedRecordOrGiven } from './savedRecordOrGiven'
import type { TvConnection } from './connection/tvConnection'
import type { PoolReachOptions, TvConnectionPool } from './connection/tvConnectionPool'
import type { TvTokenService } from './connection/pairing/tvTokenService'
import { notConnectedError } from './tvErrors'
import type { WakeReason } from './wakeReason'

interface Context {
  settings: Pick<AppSettingsService, 'current'>
  pool: Pick<TvConnectionPool, 'getConnectionIfReady' | 'stateOf' | 'reach'>
  tokens: Pick<TvTokenService, 'hasRefused' | 'forgetRefusal'>
}

interface ReachOptions extends PoolReachOptions {
  /**
   * Lets the TV show its Allow question again, even if it has refused Orvella. Set this to true if the user has chosen
   * the TV.
   */
  asksAgain?: boolean
}

/** Finds the connection to a TV in the pool, and connects the TV if necessary. */
export class TvConnections {
  constructor(private readonly context: Context) {}

  /**
   * Returns the TV's connection. Throws while the TV isn't connected. Use the result for one request only, because the
   * user may remove the TV.
   */
  to(tv: TvRecord): TvConnection {
    const connected = this.context.pool.getConnectionIfReady(this.keyOf(tv))
    if (!connected) throw notConnectedError()
    return connected.connection
  }

  isConnected(tv: TvRecord): boolean {
    return Boolean(this.context.pool.getConnectionIfReady(this.keyOf(tv)))
  }

  /** The state of the TV's connection. It is "awaiting_authorization" only while the TV shows its Allow question. */
  stateOf(tv: TvRecord): TvConnectionState {
    return this.context.pool.stateOf(this.keyOf(tv))
  }

  /**
   * Connects a saved TV if it isn't connected, and wakes it if there is a reason. Resolves when the TV can be used.
   */
  async reach(
    tv: TvRecord,
    reason: WakeReason | null,
    { asksAgain = false, ...options }: ReachOptions = {},
  ): Promise<void> {
    if (asksAgain) this.context.tokens.forgetRefusal(this.savedRecordOrGiven(tv))
    await this.context.pool.reach(this.keyOf(tv), reason, options)
  }

  /** True if the TV's viewer has chosen Deny, or has ignored the Allow question several times. */
  hasRefused(tv: TvRecord): boolean {
    return this.context.tokens.hasRefused(this.savedRecordOrGiven(tv))
  }

  /** Returns the saved record of a TV, because `tv` may have an old address. Returns `tv` itself if none is saved. */
  savedRecordOrGiven(tv: TvRecord): TvRecord | SavedTv {
    return savedRecordOrGiven(tv, this.context.settings.current().tv.selectedTVs)
  }

  /** The TV's key in the pool. The window uses the same key. */
  keyOf(tv: TvRecord): TvKey {
    return tvKeyOf(this.savedRecordOrGiven(tv)) ?? ''
  }
}
