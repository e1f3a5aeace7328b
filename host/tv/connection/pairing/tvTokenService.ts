import type { WebSocket } from 'ws'
import type { Lan } from '../../../../platform/lan'
import type { TvRecord } from '../../../../shared/bridge/tv'
import type { ErrorLogService } from '../../../storage/errorLogService'
import { isSameTv, tvKeyOf, type TvIdentity, type TvKey } from '../../../../shared/tvKeys'
import { isBareIpAddress } from '../../withTvKeyRenamed'
import { createTvSocket } from '../messages/createTvSocket'
import type { TvMessage } from '../messages/tvMessage'
import {
  isObject,
  parseJsonObjectOrThrow,
  stringOrNull,
  withFieldsAsStrings,
} from '../../../../shared/jsonObject'
import { defaultTimeLimits, type TvTimeLimits } from '../../timeLimits'
import { errorWithoutToken } from '../../tvErrors'
import { NotAllowedError } from '../../tvRefusals'

export interface TvTokenRecord {
  token: string
  tvIp: string
  tvName?: unknown
  acquiredAt: number
  expiresAt: number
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

/**
 * Sets the `expiresAt` of stored tokens. Only earlier versions of Orvella read this date, and they ignore tokens
 * without it. This version uses a token until the TV refuses it.
 */
const TOKEN_LIFE_MS = 30 * 24 * 60 * 60 * 1000
const NO_TOKEN_YET = 'None'
const REFUSALS_KEY = 'tv_refusals'

/**
 * After this many ignored Allow questions in a row, a TV counts as refusing. One isn't enough, because the viewer may
 * still be looking for the remote control when the first question ends.
 */
const MAX_IGNORED_QUESTIONS = 3

const keyOf = (tv: TvIdentity): TvKey => tvKeyOf(tv) ?? ''
const storeKey = (tvKey: TvKey) => `tv_token_${tvKey}`

/**
 * Stores the TVs' tokens, and remembers which TVs have refused Orvella. Newer TVs require a token, which they give
 * after their viewer has chosen Allow. All connections to a TV use the same token until the TV refuses it, even if
 * Orvella or the TV was off for months.
 */
export class TvTokenService {
  private readonly tokenCache = new Map<TvKey, TvTokenRecord>()
  private readonly requests = new Map<TvKey, Promise<string>>()
  /** How many Allow questions in a row each TV's viewer has ignored. */
  private readonly unanswered = new Map<TvKey, number>()
  private readonly now: () => number
  private readonly limits: Pick<TvTimeLimits, 'tokenApproval'>

  constructor(private readonly options: TvTokenOptions) {
    this.now = options.now ?? Date.now
    this.limits = options.limits ?? defaultTimeLimits
  }

  async getStoredToken(tv: TvRecord): Promise<string | null> {
    const key = keyOf(tv)
    const cached = this.tokenCache.get(key)
    if (cached) return cached.token
    const stored = await this.options.store.atomicRead(storeKey(key))
    if (!hasToken(stored)) return null
    this.tokenCache.set(key, stored)
    return stored.token
  }

  /**
   * Requests a token from the TV, and calls `onQuestion`, because the TV then asks its viewer. Throws a
   * `NotAllowedError` if the TV gives none. Simultaneous callers share one request, so that the TV asks only once.
   */
  requestAndStoreToken(tv: TvRecord, onQuestion: () => void): Promise<string> {
    const key = keyOf(tv)
    const request = this.requests.get(key) ?? this.requestToken(tv).finally(() => this.requests.delete(key))
    this.requests.set(key, request)
    onQuestion()
    return request
  }

  noteRefusal(tv: TvIdentity): void {
    if (!this.hasRefused(tv)) this.storeRefusals([...this.refusals, keyOf(tv)])
  }

  /**
   * Call this when nobody has answered the TV's Allow question in time. After three such questions in a row, the TV
   * counts as refusing.
   */
  countIgnoredAllowQuestion(tv: TvIdentity): void {
    const questions = (this.unanswered.get(keyOf(tv)) ?? 0) + 1
    this.unanswered.set(keyOf(tv), questions)
    if (questions >= MAX_IGNORED_QUESTIONS) this.noteRefusal(tv)
  }

  /**
   * Whether the TV has refused Orvella. Orvella doesn't connect to such a TV automatically, because the TV would show
   * its question over the art again.
   */
  hasRefused(tv: TvIdentity): boolean {
    return this.refusals.includes(keyOf(tv))
  }

  /** Lets Orvella connect to the TV automatically again. */
  forgetRefusal(tv: TvIdentity): void {
    this.unanswered.delete(keyOf(tv))
    if (this.hasRefused(tv)) this.storeRefusals(this.refusals.filter((refusing) => refusing !== keyOf(tv)))
  }

  async storeToken(tv: TvRecord, token: string): Promise<void> {
    const acquiredAt = this.now()
    const expiresAt = acquiredAt + TOKEN_LIFE_MS
    const record: TvTokenRecord = { token, tvIp: tv.ip, tvName: tv.name, acquiredAt, expiresAt }
    this.tokenCache.set(keyOf(tv), record)
    await this.options.store.atomicWrite(storeKey(keyOf(tv)), record)
  }

  /**
   * Deletes the TV's token. If `onlyThisToken` is given, any other token stays, because another connection may have
   * stored a new one meanwhile.
   */
  async clearTokenForTV(tv: TvIdentity, onlyThisToken?: string): Promise<void> {
    const { store } = this.options
    const mustBeDeleted = (record: unknown) =>
      isObject(record) && (onlyThisToken === undefined || record.token === onlyThisToken)
    const key = keyOf(tv)
    if (mustBeDeleted(this.tokenCache.get(key))) this.tokenCache.delete(key)
    if (mustBeDeleted(await store.atomicRead(storeKey(key)))) await store.atomicDelete(storeKey(key))
  }

  /** Moves a TV's token and refusal to its new key. */
  async changeTvKey(from: TvKey, to: TvKey): Promise<void> {
    const { store } = this.options
    const [old, own] = await Promise.all([from, to].map((tvKey) => store.atomicRead(storeKey(tvKey))))
    if (hasToken(old) && !hasToken(own)) await store.atomicWrite(storeKey(to), old)
    if (this.refusals.includes(from)) this.storeRefusals([...new Set([...this.refusals, to])])
    if (isBareIpAddress(from)) return
    this.tokenCache.delete(from)
    await store.atomicDelete(storeKey(from))
    this.forgetRefusal({ deviceKey: from })
  }

  /** Deletes the tokens and refusals of removed TVs. A TV that is added again may no longer accept its old token. */
  async forgetRemovedTvs(earlier: readonly TvIdentity[], kept: readonly TvIdentity[]): Promise<void> {
    for (const tv of earlier.filter((one) => !kept.some((other) => isSameTv(one, other)))) {
      this.forgetRefusal(tv)
      await this.clearTokenForTV(tv)
    }
  }

  private get refusals(): readonly TvKey[] {
    const stored = this.options.store.view(REFUSALS_KEY)
    return Array.isArray(stored) ? stored : []
  }

  private storeRefusals(keys: readonly TvKey[]): void {
    void this.options.store.atomicWrite(REFUSALS_KEY, keys)
  }

  private async requestToken(tv: TvRecord): Promise<string> {
    try {
      const channel = createTvSocket(this.options.lan, tv.ip, 'samsung.remote.control', NO_TOKEN_YET)
      return await this.waitForToken(channel, tv)
    } catch (error) {
      if (error instanceof NotAllowedError) throw error
      const context = { errorMessage: errorWithoutToken(error).message }
      const { errorLog } = this.options
      errorLog.captureTvConnectionError('Token acquisition failed', 'token_acquisition_error', tv, context)
      throw new NotAllowedError('unknown')
    }
  }

  private waitForToken(channel: WebSocket, tv: TvRecord): Promise<string> {
    return new Promise((resolve, reject) => {
      const fail = (reason: NotAllowedError['reason']) => {
        clearTimeout(timer)
        channel.close()
        reject(new NotAllowedError(reason))
      }
      const timer = setTimeout(() => fail('ignored'), this.limits.tokenApproval)
      channel.on('error', reject)
      channel.on('close', () => fail('unknown'))
      // Messages are still read while the channel closes, so that a late token is stored for the next attempt.
      channel.on('message', (data: Buffer) => {
        const message = readTokenMessage(data, tv.ip)
        const token = tokenIn(message)
        const reason = REFUSAL_REASONS[message?.event ?? '']
        if (token) {
          void this.storeToken(tv, token).then(() => {
            resolve(token)
            clearTimeout(timer)
            channel.close()
          })
        } else if (reason) fail(reason)
      })
    })
  }
}

const hasToken = (record: unknown): record is TvTokenRecord =>
  isObject(record) && Boolean(stringOrNull(record.token))

/** Messages after which the TV won't send a token any more. */
const REFUSAL_REASONS: Record<string, NotAllowedError['reason']> = {
  'ms.channel.unauthorized': 'denied',
  'ms.channel.timeout': 'ignored',
  'ms.channel.timeOut': 'ignored',
  'ms.error': 'unknown',
}

function readTokenMessage(data: Buffer, ip: string): TvMessage | null {
  try {
    return parseJsonObjectOrThrow(data)
  } catch {
    // The error isn't logged, because it quotes the message, which may contain a token.
    console.warn(`[Token] ${ip} sent a message that could not be read`)
    return null
  }
}

function tokenIn(message: TvMessage | null): string | null {
  if (message?.event !== 'ms.channel.connect' || !isObject(message.data)) return null
  const { token } = withFieldsAsStrings(message.data, ['token'])
  return token && token !== NO_TOKEN_YET ? String(token) : null
}
