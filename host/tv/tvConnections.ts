import type { SavedTv } from '../../shared/bridge/settings'
import type { TvConnectionState, TvRecord } from '../../shared/bridge/tv'
import type { PoolTvKey } from '../../shared/tvKeys'
import type { WindowServices } from '../desktop/windowServices'
import type { AppSettingsService } from '../storage/appSettingsService'
import { asSavedTv } from './identity'
import type { SimpleTvConnection } from './link/simpleTvConnection'
import type { TvTokenService } from './link/tvTokenService'
import { notConnectedError } from './tvErrors'

interface Context {
  settings: Pick<AppSettingsService, 'current'>
  windowServices: Pick<WindowServices, 'pool'>
  tokens: Pick<TvTokenService, 'hasRefused' | 'forgetRefusal'>
}

interface ReachOptions {
  /** A person wants this TV, so its viewer is asked again after a Deny. */
  asksAgain?: boolean
  /** Called when the TV asks its viewer. */
  onQuestion?: () => void
}

/** The way to a TV that the caller names. Everything that works on a TV comes here. */
export class TvConnections {
  constructor(private readonly context: Context) {}

  /**
   * The TV's own connection, for one request. Fails while the TV isn't connected. Don't keep it: a TV with a new address
   * gets a new connection.
   */
  to(tv: TvRecord): SimpleTvConnection {
    const connected = this.context.windowServices.pool?.getConnection(this.keyOf(tv))
    if (!connected) throw notConnectedError()
    return connected.connection
  }

  isConnected(tv: TvRecord): boolean {
    return Boolean(this.context.windowServices.pool?.getConnection(this.keyOf(tv)))
  }

  /** How far its connection has come. It awaits authorization only while its viewer sees the question. */
  stateOf(tv: TvRecord): TvConnectionState {
    return this.context.windowServices.pool?.stateOf(this.keyOf(tv)) ?? 'disconnected'
  }

  /** Connects the TV if its connection is lost, and wakes it. Settles when it can be used. */
  async reach(tv: TvRecord, { asksAgain = false, onQuestion }: ReachOptions = {}): Promise<void> {
    const { pool } = this.context.windowServices
    if (!pool) throw new Error('TV connection is not available')
    const saved = this.recordOf(tv)
    if (asksAgain) this.context.tokens.forgetRefusal(saved.ip)
    await pool.reach(this.keyOf(tv), saved, { onQuestion })
  }

  /** Its viewer has chosen Deny. */
  hasRefused(tv: TvRecord): boolean {
    return this.context.tokens.hasRefused(this.recordOf(tv))
  }

  /** The host's own record: the TV may have got another address since the caller read its one. */
  recordOf(tv: TvRecord): TvRecord | SavedTv {
    return asSavedTv(tv, this.context.settings.current().tv.selectedTVs)
  }

  /** The window names its TVs in the pool by the same key. */
  keyOf(tv: TvRecord): PoolTvKey {
    const { deviceKey, deviceInfo, ip }: TvRecord = this.recordOf(tv)
    return deviceKey || deviceInfo?.id || ip
  }
}
