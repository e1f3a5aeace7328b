import type { WebSocket } from 'ws'
import type { Lan } from '../../../platform/lan'
import type { TvMessage, TvRecord } from '../../../shared/bridge/tv'
import type { ErrorLogService } from '../../storage/errorLogService'
import { openChannel } from './channel'
import { isObject, parseObject, textOf } from '../../../shared/jsonObject'
import { defaultTimeLimits, type TvTimeLimits } from '../timeLimits'
import { withoutToken } from '../tvErrors'

export interface TvTokenRecord {
  token: string
  tvIp: string
  tvName?: string | null
  acquiredAt: number
  expiresAt: number
}

export interface TokenAuthorizationEvent {
  type:
    | 'token_waiting_for_approval'
    | 'token_acquisition_succeeded'
    | 'token_acquisition_rejected'
    | 'token_acquisition_timed_out'
  tv: TvRecord
}

export interface TokenStore {
  view(key: string): unknown
  atomicRead(key: string): Promise<unknown>
  atomicWrite(key: string, value: unknown): Promise<boolean>
  atomicDelete(key: string): Promise<boolean>
}

export interface TvTokenOptions {
  lan: Lan
  store: TokenStore
  errorLog: Pick<ErrorLogService, 'captureTvConnectionError'>
  limits?: Pick<TvTimeLimits, 'tokenApproval'>
  now?: () => number
}

export type TokenListener = (event: TokenAuthorizationEvent) => void

interface Acquisition {
  result: Promise<string | null>
  listeners: TokenListener[]
}

const TOKEN_LIFE_MS = 30 * 24 * 60 * 60 * 1000
const NO_TOKEN_YET = 'None'
const REFUSALS_KEY = 'tv_refusals'
/**
 * After this many ignored questions in a row, a TV counts as refusing. One isn't enough, because the viewer may still
 * be looking for the remote control when the first question ends.
 */
const MAX_IGNORED_QUESTIONS = 3

const storeKey = (ip: string) => `tv_token_${ip}`

/**
 * Remembers which TVs have allowed or refused Orvella. Newer TVs require a token, which they give after their viewer
 * has chosen Allow. It is requested once for all connections, and stored for thirty days.
 */
export class TvTokenService {
  private readonly tokenCache = new Map<string, TvTokenRecord>()
  private readonly acquisitionInProgress = new Map<string, Acquisition>()
  /** How many questions in a row each TV's viewer has ignored, by the TV's address. */
  private readonly unanswered = new Map<string, number>()
  private readonly now: () => number
  private readonly limits: Pick<TvTimeLimits, 'tokenApproval'>

  constructor(private readonly options: TvTokenOptions) {
    this.now = options.now ?? Date.now
    this.limits = options.limits ?? defaultTimeLimits
  }

  async getStoredToken(tv: TvRecord): Promise<string | null> {
    const key = this.getCacheKey(tv)
    const cached = this.tokenCache.get(key)
    if (this.isTokenValid(cached)) return cached.token
    this.tokenCache.delete(key)
    const stored = await this.options.store.atomicRead(storeKey(tv.ip))
    if (!this.isTokenValid(stored)) return null
    this.tokenCache.set(key, stored)
    return stored.token
  }

  /**
   * Returns the saved token, or requests one. `listener` is called when the TV shows its Allow question, and when the
   * question has ended.
   */
  async ensureTokenForTV(tv: TvRecord, listener?: TokenListener): Promise<string | null> {
    return (await this.getStoredToken(tv)) ?? this.acquireTokenFromTV(tv, listener)
  }

  /** Requests a token from the TV. Simultaneous callers share one request, so that the TV asks its viewer only once. */
  async acquireTokenFromTV(tv: TvRecord, listener: TokenListener = () => {}): Promise<string | null> {
    const key = this.getCacheKey(tv)
    const running = this.acquisitionInProgress.get(key)
    if (running) {
      running.listeners.push(listener)
      listener({ type: 'token_waiting_for_approval', tv })
      return running.result
    }
    const listeners = [listener]
    const result = this.performTokenAcquisition(tv, listeners)
    this.acquisitionInProgress.set(key, { result, listeners })
    try {
      return await result
    } finally {
      this.acquisitionInProgress.delete(key)
    }
  }

  noteRefusal(ip: string): void {
    if (!this.hasRefused({ ip })) this.keepRefusals([...this.refusals, ip])
  }

  /**
   * Call this when nobody has answered the TV's Allow question in time. After three such questions in a row, the TV
   * counts as refusing.
   */
  noteSilence(ip: string): void {
    const questions = (this.unanswered.get(ip) ?? 0) + 1
    this.unanswered.set(ip, questions)
    if (questions >= MAX_IGNORED_QUESTIONS) this.noteRefusal(ip)
  }

  /**
   * Whether the TV has refused Orvella. Orvella then doesn't connect by itself, because the TV would show its question
   * over the art again.
   */
  hasRefused({ ip }: { ip: string }): boolean {
    return this.refusals.includes(ip)
  }

  /** Allows Orvella to connect to the TV by itself again. Returns whether the TV had refused. */
  forgetRefusal(ip: string): boolean {
    this.unanswered.delete(ip)
    const hasRefused = this.hasRefused({ ip })
    if (hasRefused) this.keepRefusals(this.refusals.filter((refusing) => refusing !== ip))
    return hasRefused
  }

  /** Whether the TV is being asked for a token right now. */
  isAcquiring(tv: TvRecord): boolean {
    return this.acquisitionInProgress.has(this.getCacheKey(tv))
  }

  async storeToken(tv: TvRecord, token: string): Promise<void> {
    const acquiredAt = this.now()
    const expiresAt = acquiredAt + TOKEN_LIFE_MS
    const record: TvTokenRecord = { token, tvIp: tv.ip, tvName: tv.name, acquiredAt, expiresAt }
    this.tokenCache.set(this.getCacheKey(tv), record)
    await this.options.store.atomicWrite(storeKey(tv.ip), record)
  }

  /**
   * Deletes the TV's token. If `refused` is given, only this token is deleted, because another connection may have
   * stored a new one since.
   */
  async clearTokenForTV(ip: string, refused?: string): Promise<void> {
    const goes = (token: unknown) => refused === undefined || token === refused
    for (const [key, { tvIp, token }] of this.tokenCache) {
      if (tvIp === ip && goes(token)) this.tokenCache.delete(key)
    }
    const stored = await this.options.store.atomicRead(storeKey(ip))
    if (isObject(stored) && goes(stored.token)) await this.options.store.atomicDelete(storeKey(ip))
  }

  /** Call this when the router has exchanged the addresses of two TVs. */
  async exchangeAddresses(left: string, right: string): Promise<void> {
    const { store } = this.options
    const [ofLeft, ofRight] = await Promise.all([left, right].map((ip) => store.atomicRead(storeKey(ip))))
    const keep = (ip: string, record: unknown) =>
      this.isTokenValid(record)
        ? store.atomicWrite(storeKey(ip), { ...record, tvIp: ip })
        : store.atomicDelete(storeKey(ip))
    this.tokenCache.clear()
    const [leftRefuses, rightRefuses] = [this.forgetRefusal(left), this.forgetRefusal(right)]
    if (leftRefuses) this.noteRefusal(right)
    if (rightRefuses) this.noteRefusal(left)
    await Promise.all([keep(left, ofRight), keep(right, ofLeft)])
  }

  /** Deletes the tokens and refusals of removed TVs. A TV that is added again may no longer accept its old token. */
  async forgetRemovedTvs(earlier: readonly { ip: string }[], kept: readonly { ip: string }[]): Promise<void> {
    const removed = earlier.filter(({ ip }) => ip && !kept.some((tv) => tv.ip === ip))
    for (const { ip } of removed) {
      this.forgetRefusal(ip)
      await this.clearTokenForTV(ip)
    }
  }

  isTokenValid(record: unknown): record is TvTokenRecord {
    if (!isObject(record) || !textOf(record.token)) return false
    return typeof record.expiresAt === 'number' && this.now() < record.expiresAt
  }

  getCacheKey(tv: TvRecord): string {
    return `${tv.ip}_${tv.name || 'unknown'}`
  }

  /** The addresses of TVs that have refused Orvella. */
  private get refusals(): readonly string[] {
    const stored = this.options.store.view(REFUSALS_KEY)
    return Array.isArray(stored) ? stored : []
  }

  private keepRefusals(ips: readonly string[]): void {
    void this.options.store.atomicWrite(REFUSALS_KEY, ips)
  }

  private async performTokenAcquisition(
    tv: TvRecord,
    listeners: readonly TokenListener[],
  ): Promise<string | null> {
    const tell = (type: TokenAuthorizationEvent['type'] | null) => {
      if (type) for (const listener of listeners) listener({ type, tv })
    }
    tell('token_waiting_for_approval')
    try {
      const channel = openChannel(this.options.lan, tv.ip, 'samsung.remote.control', NO_TOKEN_YET)
      return await this.waitForToken(channel, tv, tell)
    } catch (error) {
      const context = { errorMessage: withoutToken(error).message }
      const { errorLog } = this.options
      errorLog.captureTvConnectionError('Token acquisition failed', 'token_acquisition_error', tv, context)
      return null
    }
  }

  private waitForToken(
    channel: WebSocket,
    tv: TvRecord,
    tell: (type: TokenAuthorizationEvent['type'] | null) => void,
  ): Promise<string | null> {
    return new Promise((resolve, reject) => {
      const finish = (token: string | null) => {
        clearTimeout(timer)
        channel.close()
        resolve(token)
      }
      const timer = setTimeout(() => {
        tell('token_acquisition_timed_out')
        finish(null)
      }, this.limits.tokenApproval)
      channel.on('error', reject)
      channel.on('close', () => finish(null))
      // Messages are still read while the channel closes, so that a late token is stored for the next attempt.
      channel.on('message', (data: Buffer) => {
        const message = readTokenMessage(data, tv.ip)
        const token = tokenIn(message)
        const ending = ENDINGS[message?.event ?? '']
        if (token) {
          void this.storeToken(tv, token).then(() => {
            tell('token_acquisition_succeeded')
            finish(token)
          })
        } else if (ending !== undefined) {
          if (ending === 'token_acquisition_rejected') this.noteRefusal(tv.ip)
          tell(ending)
          finish(null)
        }
      })
    })
  }
}

/** Messages that end the request without a token, and the event that listeners get for each. Null means no event. */
const ENDINGS: Record<string, TokenAuthorizationEvent['type'] | null> = {
  'ms.channel.unauthorized': 'token_acquisition_rejected',
  'ms.channel.timeout': 'token_acquisition_timed_out',
  'ms.channel.timeOut': 'token_acquisition_timed_out',
  'ms.error': null,
}

function readTokenMessage(data: Buffer, ip: string): TvMessage | null {
  try {
    return parseObject(data)
  } catch {
    // The error isn't logged, because it quotes the message, which may contain a token.
    console.warn(`[Token] ${ip} sent a message that could not be read`)
    return null
  }
}

function tokenIn(message: TvMessage | null): string | null {
  if (message?.event !== 'ms.channel.connect' || !isObject(message.data)) return null
  const token = textOf(message.data.token)
  return token && token !== NO_TOKEN_YET ? token : null
}
