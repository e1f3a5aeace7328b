import { ACCOUNT_OUT_OF_REACH_MESSAGE, isWebPage } from '../../shared/serverAnswers'
import type { Automation } from '../../shared/bridge/automations'
import type { SessionUser, Wall } from '../../shared/bridge/settings'
import { isObject, type JsonObject } from '../../shared/jsonObject'
import { withoutTokens } from '../storage/toLoggable'
import { fetchFromAccountServer, bearerHeaderValue } from './fetchFromAccountServer'
import { trimmedOrNull } from '../../shared/trimmedOrNull'
import type {
  ArtworkIdentity,
  AutomationRuntime,
  RemoteWalls,
  TvArtCloudItem,
  TvArtEntry,
  TvArtMatch,
  ScenePayload,
} from './accountPayloads'
import type { RemoteTvState } from './remoteTvState'
import { tvKeyOf } from '../../shared/tvKeys'

export interface RequestOptions {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  body?: unknown
}

/**
 * If the account refuses even a new token, Orvella waits for this time before it requests another one. Without this
 * pause, it would request tokens many times a second: each new one starts a sync, which the account refuses again.
 */
const PAUSE_AFTER_USELESS_RENEWAL_MS = 300_000

interface ListOptions {
  /** If true, an answer without a valid list throws an error. Otherwise, it counts as an empty list. */
  requireList?: boolean
}

/**
 * Thrown when a request is answered with an error status, or with another server's web page, such as a hotel's sign-in
 * page.
 */
export class AccountRefusal extends Error {
  constructor(
    message: string,
    readonly status: number,
    /** True if the account doesn't have what was requested. */
    readonly isNotFound: boolean,
  ) {
    // Some servers quote the request in their message, including the access token.
    super(withoutTokens(message))
  }

  /** False if the same request may succeed later, for example after an overload of the server. */
  get isFinal(): boolean {
    return this.status >= 400 && this.status < 500 && ![401, 408, 429].includes(this.status)
  }
}

/** Sends the host's requests to the signed-in user's account. The host gets the access token from the window. */
export class AccountClient {
  readonly baseUrl: string
  private readonly timeoutMs: number
  private sessionUser: SessionUser | null = null
  private accessToken: string | null = null
  private renewal: Promise<void> | null = null
  /** When the account has last refused a new token, in milliseconds since 1970. */
  private uselessRenewalAt = 0
  private noteNewSession = () => {}
  /** Asks the window for a new access token. The window passes the token to the host, which calls `setSession`. */
  renewToken: () => Promise<unknown> = async () => {}

  constructor({ baseUrl, timeoutMs = 30_000 }: { baseUrl: string; timeoutMs?: number }) {
    this.baseUrl = baseUrl
    this.timeoutMs = timeoutMs
  }

  /**
   * Replaces the user and the token. Without a token, the user is known, but requests fail until the window sends one.
   */
  setSession(user: SessionUser | null | undefined, accessToken?: string | null): void {
    const before = this.accessToken
    this.sessionUser = user && typeof user === 'object' ? { ...user } : null
    this.accessToken = trimmedOrNull(accessToken)
    // Only a changed token ends the wait for a new one. Each new page first passes its stored token, which the account
    // may already have refused.
    if (this.accessToken !== before) this.noteNewSession()
  }

  clearSession(): void {
    this.setSession(null)
  }

  /** The signed-in user, even if there is no token yet. */
  getSessionUser(): SessionUser | null {
    return this.sessionUser
  }

  /** False until the window has sent a token, even if the user is already known from the last start. */
  hasAuthenticatedSession(): boolean {
    return Boolean(this.sessionUser?.id) && this.accessToken !== null
  }

  /**
   * Whether the window is renewing the access token. This takes longer while the window is closed, because its page may
   * have to load first.
   */
  get isWaitingForToken(): boolean {
    return this.renewal !== null
  }

  /**
   * After a start of Orvella, the user is known before the window has sent their token. Resolves when the token is
   * there, or if the window can't get one.
   */
  async waitForFirstToken(): Promise<void> {
    if (this.sessionUser && !this.accessToken) await this.waitForNewToken()
  }

  /**
   * Returns the parsed answer, or null if it isn't JSON. Throws an `AccountRefusal` for an error status. If the account
   * refuses the token, asks the window for a new one first, and repeats the request once.
   */
  async request(path: string, { method = 'GET', body }: RequestOptions = {}): Promise<unknown> {
    if (!this.hasAuthenticatedSession()) throw new Error('Sign in to use account sync')
    const { accessToken: token, sessionUser: user } = this
    const ask = () => {
      const authorization = bearerHeaderValue(this.accessToken ?? '')
      return fetchFromAccountServer(this.baseUrl + path, { method, authorization, body }, this.timeoutMs)
    }
    let answer = await ask()
    if (answer.status === 401) {
      // If the account has just refused a new token, another new one doesn't help.
      const isRenewalUseful = Date.now() - this.uselessRenewalAt > PAUSE_AFTER_USELESS_RENEWAL_MS
      if (token === this.accessToken && isRenewalUseful) await this.waitForNewToken()
      const isRenewed = this.hasAuthenticatedSession() && this.accessToken !== token
      if (isRenewed && this.sessionUser?.id === user?.id) answer = await ask()
      if (isRenewed && answer.status === 401) this.uselessRenewalAt = Date.now()
    }
    const { ok, status, text, json } = answer
    if (ok && isWebPage(text)) throw new AccountRefusal(ACCOUNT_OUT_OF_REACH_MESSAGE, status, false)
    if (ok) return json
    const { error, message } = fieldsOf(json)
    throw new AccountRefusal(
      nonEmptyStringOrNull(error) ?? nonEmptyStringOrNull(message) ?? `${method} ${path} failed (${status})`,
      status,
      status === 404 && !isWebPage(text),
    )
  }

  private waitForNewToken(): Promise<void> {
    this.renewal ??= new Promise<void>((resolve) => {
      this.noteNewSession = resolve
      this.renewToken().then(
        () => resolve(),
        () => resolve(),
      )
    }).finally(() => (this.renewal = null))
    return this.renewal
  }

  /** If the answer has no list, returns an empty one, or throws if `requireList` is true. */
  async getAutomations({ requireList = false }: ListOptions = {}): Promise<Automation[]> {
    const { automations } = fieldsOf(await this.request('/api/user-automations'))
    return listOf<Automation>(automations, { requireList })
  }

  createAutomation(automation: Automation): Promise<Automation> {
    const body = { ...automation, storageScope: 'account' }
    return this.requestAutomation('/api/user-automations', { method: 'POST', body }, 'create')
  }

  updateAutomation(id: string, updates: Partial<Automation>): Promise<Automation> {
    return this.requestAutomation(automationPath(id), { method: 'PUT', body: updates }, 'update')
  }

  /** `wasGone` is true if another device has already deleted the automation. */
  async deleteAutomation(id: string): Promise<{ ok: true; wasGone?: true }> {
    return (await this.deleteIfPresent(automationPath(id))) ? { ok: true } : { ok: true, wasGone: true }
  }

  /** Changes only what the account stores about the automation's last run. `patch` has the changed fields. */
  updateAutomationRuntime(id: string, patch: AutomationRuntime): Promise<Automation> {
    return this.requestAutomation(
      `${automationPath(id)}/runtime`,
      { method: 'PATCH', body: patch },
      'runtime update',
    )
  }

  /** If the answer has no valid list of TVs, returns an empty one, or throws if `requireList` is true. */
  async getTvs({ requireList = false }: ListOptions = {}): Promise<RemoteTvState> {
    return toTvState(await this.request('/api/user-tvs'), { requireList })
  }

  async replaceTvs(state: RemoteTvState): Promise<RemoteTvState> {
    return toTvState(await this.request('/api/user-tvs', { method: 'PUT', body: state }), {
      requireList: true,
    })
  }

  /**
   * Returns the account's record of the art that the user's devices have sent to a TV. The TV may have deleted some. If
   * the answer has no list, returns an empty one.
   */
  async getTvArt(deviceKey: string): Promise<{ art: TvArtEntry[] }> {
    const answer = await this.request(`/api/user-tv-art?deviceKey=${encodeURIComponent(deviceKey)}`)
    return { art: listOf(fieldsOf(answer).art) }
  }

  /** Adds art to the account's record of what was sent to a TV. */
  recordTvArt(body: { deviceKey: string; sentFrom: string; items: TvArtCloudItem[] }): Promise<JsonObject> {
    return this.post('/api/user-tv-art', body)
  }

  /**
   * Returns which of these artworks were sent to a TV, according to the account's record. If the answer has no list,
   * returns an empty one.
   */
  async checkTvArt(body: {
    deviceKey: string
    items: ArtworkIdentity[]
  }): Promise<{ matches: TvArtMatch[] }> {
    return { matches: listOf((await this.post('/api/user-tv-art/check', body)).matches) }
  }

  /** Removes pieces from the account's record of what was sent to a TV. The TV keeps them. */
  removeTvArt(body: { deviceKey: string; contentIds: string[] }): Promise<JsonObject> {
    return this.post('/api/user-tv-art/remove', body)
  }

  /** Removes all pieces from the account's record that the TV no longer has: all except `liveContentIds`. */
  pruneTvArt(body: { deviceKey: string; liveContentIds: string[] }): Promise<JsonObject> {
    return this.post('/api/user-tv-art/prune', body)
  }

  /** If the answer has no valid list of walls or scenes, returns an empty one, or throws if `requireList` is true. */
  async getWalls({ requireList = false }: ListOptions = {}): Promise<RemoteWalls> {
    return toWalls(await this.request('/api/user-walls'), { requireList })
  }

  async replaceWalls(walls: Wall[]): Promise<RemoteWalls> {
    const answer = await this.request('/api/user-walls', { method: 'PUT', body: { walls } })
    return toWalls(answer, { requireList: true })
  }

  /** Returns the scene as the account has stored it, with the addresses of the uploaded pictures. */
  async saveScene(scene: ScenePayload): Promise<Partial<ScenePayload> | null> {
    const answer = await this.request(scenePath(scene.id), { method: 'PUT', body: scene })
    return answer as Partial<ScenePayload> | null
  }

  /** Returns false if another device has already deleted the scene. */
  deleteScene(id: string): Promise<boolean> {
    return this.deleteIfPresent(scenePath(id))
  }

  async createDiagnosticReport(report: object): Promise<{ reportId: string; expiresAt: string }> {
    const { report_id, expires_at } = await this.post('/api/diagnostics/reports', { report })
    const reportId = nonEmptyStringOrNull(report_id)
    const expiresAt = nonEmptyStringOrNull(expires_at)
    if (!reportId || !expiresAt) throw new Error('Diagnostic report upload response was empty')
    return { reportId, expiresAt }
  }

  /** Returns false if another device has already deleted the object. */
  private async deleteIfPresent(path: string): Promise<boolean> {
    try {
      await this.request(path, { method: 'DELETE' })
      return true
    } catch (error) {
      if (error instanceof AccountRefusal && error.isNotFound) return false
      throw error
    }
  }

  private async post(path: string, body: unknown): Promise<JsonObject> {
    return fieldsOf(await this.request(path, { method: 'POST', body }))
  }

  private async requestAutomation(path: string, options: RequestOptions, label: string): Promise<Automation> {
    const { automation } = fieldsOf(await this.request(path, options))
    if (!automation) throw new Error(`Automation ${label} response was empty`)
    return automation as Automation
  }
}

const automationPath = (id: string) => `/api/user-automations/${encodeURIComponent(id)}`
/** The account calls a wall's scene a "setup". */
const scenePath = (id: string) => `/api/user-walls/setups/${encodeURIComponent(id)}`

function toTvState(answer: unknown, options?: ListOptions): RemoteTvState {
  const { tvs, primaryDeviceKey, autoReconnectEnabled } = fieldsOf(answer)
  // Rejects the whole list if one TV has no key, because the sync would treat that TV as deleted.
  const isReadable = Array.isArray(tvs) && tvs.every((tv) => nonEmptyStringOrNull(tvKeyOf(fieldsOf(tv))))
  return {
    tvs: listOf(isReadable ? tvs : null, options),
    primaryDeviceKey: nonEmptyStringOrNull(primaryDeviceKey),
    autoReconnectEnabled: Boolean(autoReconnectEnabled),
  }
}

function toWalls(answer: unknown, options?: ListOptions): RemoteWalls {
  const { walls, setups } = fieldsOf(answer)
  return {
    walls: listOf(listIfAllHaveIds(walls), options),
    scenes: listOf(listIfAllHaveIds(setups), options),
  }
}

/**
 * Returns the list. Null if the value isn't a list or if an entry has no id, because the sync would treat this entry as
 * deleted.
 */
const listIfAllHaveIds = (list: unknown): unknown =>
  Array.isArray(list) && list.every((one) => nonEmptyStringOrNull(fieldsOf(one).id)) ? list : null

/**
 * Returns `value` if it is a list, without checking its entries. Otherwise, returns an empty list, or throws if
 * `requireList` is true.
 */
function listOf<T>(value: unknown, { requireList = false }: ListOptions = {}): T[] {
  if (Array.isArray(value)) return value as T[]
  if (requireList) throw new Error("The account's answer held no list")
  return []
}

const nonEmptyStringOrNull = (value: unknown): string | null => (typeof value === 'string' && value) || null

const fieldsOf = (value: unknown): JsonObject => (isObject(value) ? value : {})
