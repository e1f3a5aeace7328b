import type { WebSocket } from 'ws'
import type { Lan } from '../../../platform/lan'
import type {
  PieceVersions,
  TvAnswer,
  TvArtItem,
  TvAuthorizationPrompt,
  TvConnectionChange,
  TvConnectionState,
  TvConnectResult,
  TvMessage,
  TvRecord,
} from '../../../shared/bridge/tv'
import { codedError, NOT_CONNECTED_MESSAGE } from '../../../shared/errorCodes'
import { stringOrNull } from '../../../shared/jsonObject'
import { messageOf } from '../../../shared/messageOf'
import type { BreadcrumbService } from '../../storage/breadcrumbService'
import type { ErrorLogService } from '../../storage/errorLogService'
import { AllowPrompt } from './allowPrompt'
import { summarizeArtCapabilities } from '../art/artCapabilities'
import { uniqueContentIds } from '../art/artItemFields'
import { ArtOnTv, parseArtList } from '../art/artOnTv'
import { ArtModeState } from '../art/artModeState'
import { ArtRequests } from './artRequests'
import { ArtSettings } from '../art/artSettings'
import { ArtSocket, type SocketState } from './artSocket'
import { openChannel } from './openChannel'
import type { ConnectionDiagnostics } from './connectionDiagnostics'
import { fetchDeviceInformation, type DeviceInformation } from '../deviceInformation'
import type { ImageTransferService } from '../transfer/imageTransferService'
import { eventNameOf, type ParsedMessage } from './tvMessage'
import { dispatchMessage, type DispatchContext } from './dispatchMessage'
import type { SentRequests } from './sentRequests'
import { Pairing } from './pairing'
import { checkTvAndGetToken, type PreCheckContext } from './checkTvAndGetToken'
import { ThumbnailRequests } from '../art/thumbnailRequests'
import { defaultTimeLimits, type TvTimeLimits } from '../timeLimits'
import { notConnectedError } from '../tvErrors'
import { createArtInterfaceInfo } from '../art/artInterfaceInfo'
import type { TokenAuthorizationEvent, TvTokenService } from './tvTokenService'
import { isSameTv, tvKeyOf, type TvKey } from '../../../shared/tvKeys'

export type TvConnectionEvent =
  | [kind: 'connection-change', payload: TvConnectionChange]
  | [kind: 'authorization-prompt', payload: TvAuthorizationPrompt]
  | [kind: 'message', payload: TvMessage, answer: TvAnswer | null]

/** Wakes sleeping TVs. `wake` must not throw, and its result is ignored. */
export interface TvWaker {
  wake(tv: TvRecord): unknown
  resolveAndRememberMac(tv: TvRecord): Promise<unknown>
}

/** The services that all TV connections of the host share. */
export interface TvConnectionServices {
  lan: Lan
  tokens: TvTokenService
  transfers: ImageTransferService
  waker: TvWaker
  errorLog: Pick<ErrorLogService, 'captureTvConnectionError'>
  breadcrumbs: Pick<BreadcrumbService, 'addBreadcrumbWithStorage'>
  sentRequests: SentRequests
  diagnosticsOf(connection: TvConnection): ConnectionDiagnostics
  limits?: TvTimeLimits
  now?: () => number
  random?: () => number
}

export interface TvConnectionOptions {
  onEvent?: (...event: TvConnectionEvent) => void
  otherTvAnswered?: PreCheckContext['otherTvAnswered']
  deviceIdReceived?: PreCheckContext['deviceIdReceived']
  /**
   * Called with the ids of pieces that another device has deleted or added. If Orvella has recorded an earlier piece
   * with such an id, that piece is gone.
   */
  piecesGone?(tv: TvRecord, contentIds: readonly string[]): void
}

/**
 * The connection to the art application of one TV at a time. It wakes the TV, pairs with it, and notices when the TV is
 * gone.
 */
export class TvConnection {
  currentTv: TvRecord | null = null
  connectionState: TvConnectionState = 'disconnected'
  onArtmodeStatusChanged: ((value: string) => void) | null = null

  private readonly services: Required<TvConnectionServices>
  private readonly diagnostics: ConnectionDiagnostics
  private readonly prompt: AllowPrompt
  private readonly pairing: Pairing
  readonly art: ArtOnTv
  readonly settings: ArtSettings
  readonly thumbnails: ThumbnailRequests
  private readonly dispatch: DispatchContext
  private readonly waitingForAuthorization = new Set<() => void>()
  /**
   * True if somebody may have switched the TV off. Connecting it doesn't wake it then, only `wakeIfSwitchedOff` does.
   */
  isSwitchedOff = false
  private attempt = 0
  private socket: ArtSocket | null = null
  /** The device information that the current TV gave at the start of this attempt. */
  private device: DeviceInformation | null = null
  private artInterface = createArtInterfaceInfo()
  private pairAgainTimer: NodeJS.Timeout | undefined

  constructor(
    services: TvConnectionServices,
    private readonly options: TvConnectionOptions = {},
  ) {
    this.services = { limits: defaultTimeLimits, now: Date.now, random: Math.random, ...services }
    this.diagnostics = services.diagnosticsOf(this)
    this.prompt = new AllowPrompt(
      () => this.currentTv,
      (prompt) => {
        const { currentTv } = this
        if (prompt.phase === 'authorization_timed_out' && currentTv)
          this.services.tokens.countIgnoredAllowQuestion(currentTv)
        this.emit('authorization-prompt', prompt)
      },
    )
    const { transfers, now } = this.services
    const common = {
      ...this.services,
      recorder: this.diagnostics,
      artMode: new ArtModeState((value) => this.onArtmodeStatusChanged?.(value), now),
      socket: () => this.socket,
      tvIp: () => this.currentTv?.ip ?? null,
      artInterface: () => this.artInterface,
    }
    const requests = new ArtRequests(common)
    this.art = new ArtOnTv({ ...common, requests })
    this.settings = new ArtSettings({ ...common, requests })
    this.thumbnails = new ThumbnailRequests({ ...common, getApiVersion: () => this.art.getApiVersion() })
    this.pairing = new Pairing({
      ...common,
      prompt: this.prompt,
      ownsConnectionState: (socket) => this.ownsConnectionState(socket),
      device: () => this.device,
      updateConnectionState: (state) => this.updateConnectionState(state),
      dropSocket: () => this.closeSocket(),
      connectLater: (delayMs) => this.connectLater(delayMs),
      authorized: (tv) => this.authorized(tv),
    })
    this.dispatch = {
      ...common,
      pairing: this.pairing,
      isCurrent: (socket) => socket === this.socket,
      readyToUse: (id, connInfo) => transfers.handleReadyToUse(id, connInfo),
      imageAdded: (id, added, tvKey) => {
        if (!transfers.handleImageAdded(id, added, this, tvKey)) this.changedByOthers(added)
      },
      refused: (id, errorCode) => transfers.handleRefusal(id, errorCode),
      imageDeleted: (id, deleted) => {
        if (!common.sentRequests.has(id)) this.changedByOthers(deleted)
      },
      askArtmodeStatus: () => this.settings.getArtmodeStatus(),
      forward: (message, answer) => {
        const event = answer ? eventNameOf(answer) : ''
        if (event === 'go_to_standby') this.isSwitchedOff = true
        if (event.includes('wakeup')) this.isSwitchedOff = false
        this.emit('message', message, answer)
      },
    }
  }

  get isUsingStoredToken(): boolean {
    return this.pairing.isUsingStoredToken
  }

  get authorizationPromptState(): TvAuthorizationPrompt | null {
    return this.prompt.outstanding
  }

  /** True while the TV shows the question whether to allow Orvella. */
  get isAsking(): boolean {
    const { connectionState, currentTv } = this
    if (connectionState === 'awaiting_authorization') return this.pairing.isAsking
    return (
      connectionState === 'pre-check' &&
      currentTv !== null &&
      this.services.tokens.isRequestingToken(currentTv)
    )
  }

  /** True if the connection has ended while the TV was showing the question whether to allow Orvella. */
  get closedWhileAsking(): boolean {
    return this.connectionState === 'disconnected' && this.pairing.isAsking
  }

  get apiVersionAssumed(): boolean {
    return this.artInterface.apiVersionAssumed
  }

  /** Which art requests the TV accepts, as far as Orvella has found out. */
  get artCapabilities() {
    return summarizeArtCapabilities(this.artInterface.capabilities)
  }

  get socketState(): SocketState | 'NO_SOCKET' {
    return this.socket?.state ?? 'NO_SOCKET'
  }

  // Connecting

  /**
   * Resolves when the channel is open. The TV may not have allowed Orvella yet: `waitUntilAuthorized` waits for that.
   * Does nothing if the TV has allowed this connection already, or if the channel is just being opened.
   */
  async connect(tv: TvRecord, givenToken?: string | null): Promise<TvConnectResult> {
    this.prompt.clearAuthorizationPrompt()
    // Comparing addresses isn't enough, because the router may have given the address to another TV.
    if (this.currentTv?.ip !== tv.ip || !isSameTv(this.currentTv, tv)) {
      this.closeSocket()
      this.failUploads()
      this.artInterface = createArtInterfaceInfo()
    } else if (this.isReady) {
      return { success: true, reason: 'already_connected' }
    } else if (['pre-check', 'connecting'].includes(this.connectionState)) {
      return { success: false, reason: 'duplicate' }
    }
    const attempt = this.startAttempt()
    const isWanted = () => attempt === this.attempt
    this.currentTv = tv
    this.updateConnectionState('pre-check')
    if (!this.isSwitchedOff) this.services.waker.wake(tv)
    try {
      await this.checkAndOpen(tv, givenToken || null, isWanted)
      return { success: true }
    } catch (error) {
      throw isWanted() ? error : notConnectedError()
    }
  }

  /** Wakes the TV if somebody has switched it off. Call this only if there is work to do on the TV. */
  wakeIfSwitchedOff(): void {
    if (this.isSwitchedOff && this.currentTv) this.services.waker.wake(this.currentTv)
    this.isSwitchedOff = false
  }

  /** Drops the connection, and also withdraws any message about the TV's Allow question. */
  disconnect(): void {
    this.prompt.clearAuthorizationPrompt()
    this.dropConnection()
  }

  /**
   * Drops the connection and ends a running attempt. Call this if the socket may be dead although it looks open, for
   * example after the computer has slept.
   */
  dropConnection(): void {
    this.startAttempt()
    this.closeSocket()
    this.failUploads()
    this.updateConnectionState('disconnected')
  }

  private closeSocket(): void {
    this.art.clearCachedArtList()
    this.socket?.close()
    this.socket = null
  }

  isConnected(): boolean {
    return this.socket?.isOpen ?? false
  }

  waitUntilAuthorized(timeoutMs = 20_000): Promise<boolean> {
    if (this.isReady) return Promise.resolve(true)
    return new Promise((resolve) => {
      const settle = () => {
        clearTimeout(timer)
        this.waitingForAuthorization.delete(settle)
        resolve(this.isReady)
      }
      const timer = setTimeout(settle, timeoutMs)
      this.waitingForAuthorization.add(settle)
    })
  }

  // Sending

  /** Presses a key of the remote control. */
  async sendCommand(key: string): Promise<void> {
    await this.sendRawMessage({
      method: 'ms.remote.control',
      params: { Cmd: 'Click', DataOfCmd: key, Option: 'false', TypeOfRemote: 'SendRemoteKey' },
    })
  }

  async sendRawMessage(message: object): Promise<void> {
    await this.send(JSON.stringify(message))
  }

  async sendBinaryMessage(bytes: Uint8Array): Promise<void> {
    const sent = this.send(bytes)
    this.diagnostics.recordMessage({ phase: 'send-binary', binaryLength: bytes.length })
    await sent
  }

  /**
   * True if the TV's viewer has chosen Deny, or has ignored the Allow question several times. Orvella connects to such
   * a TV only if the user wants it.
   */
  hasRefused(tv: TvRecord): boolean {
    return this.services.tokens.hasRefused(tv)
  }

  getTvKey(): TvKey | null {
    return tvKeyOf(this.currentTv)
  }

  gatherDiagnosticInfo: ConnectionDiagnostics['gatherDiagnosticInfo'] = (tv, options) =>
    this.diagnostics.gatherDiagnosticInfo(tv, options)

  // Attempts and sockets

  private get isReady(): boolean {
    return this.isConnected() && this.connectionState === 'authorized'
  }

  /**
   * Starts a new attempt and returns its number. Code of the previous attempt stops when it sees that the number has
   * changed, so that a late answer can't affect the connection to another TV.
   */
  private startAttempt(): number {
    clearTimeout(this.pairAgainTimer)
    return (this.attempt += 1)
  }

  private async checkAndOpen(tv: TvRecord, token: string | null, isWanted: () => boolean): Promise<void> {
    const { lan } = this.services
    const learned = (record: TvRecord) => void (this.currentTv = record)
    const tokenListener = (event: TokenAuthorizationEvent) => {
      if (isWanted()) this.prompt.emitPromptForTokenEvent(event)
    }
    const { otherTvAnswered = async () => {}, deviceIdReceived = async () => null } = this.options
    const context = {
      ...this.services,
      diagnostics: this.diagnostics,
      isWanted,
      learned,
      tokenListener,
      otherTvAnswered,
      deviceIdReceived,
    }
    try {
      const ready = await checkTvAndGetToken(context, tv, token)
      // There must be no `await` from here until the new socket exists, or another attempt could start in between.
      if (!isWanted()) throw notConnectedError()
      this.device = ready.device
      this.pairing.begin(ready)
      this.leaveBreadcrumb('Connection attempt to TV', 'info', 'tv.connection', {
        is2024OrNewer: ready.tv._is2024OrNewer,
        hasToken: ready.token !== null,
        ...ready.diagnostics,
      })
      this.closeSocket()
      this.updateConnectionState('connecting')
      return this.open(openChannel(lan, ready.tv.ip, 'com.samsung.art-app', ready.token), ready.tv)
    } catch (error) {
      if (isWanted()) {
        if (this.connectionState === 'pre-check') this.updateConnectionState('disconnected')
        this.updateConnectionState('error')
      }
      throw error
    }
  }

  private open(channel: WebSocket, tv: TvRecord): Promise<void> {
    return new Promise((resolve, reject) => {
      const socket: ArtSocket = new ArtSocket(
        channel,
        tv,
        {
          opened: () => {
            clearTimeout(timer)
            this.opened(socket)
            resolve()
          },
          recognised: () => this.recognised(socket),
          received: (message) => this.received(message, socket),
          failed: (error) => {
            clearTimeout(timer)
            this.failed(error, socket)
            reject(error)
          },
          closed: (code, reason) => this.closed(code, reason, socket),
        },
        this.services,
      )
      this.socket = socket
      const timer = setTimeout(() => {
        if (this.socket === socket) {
          this.closeSocket()
          this.updateConnectionState('error')
        }
        reject(new Error('Connection timeout'))
      }, this.services.limits.socketOpen)
    })
  }

  private send(data: string | Uint8Array): Promise<void> {
    return this.socket?.send(data) ?? Promise.reject(notConnectedError())
  }

  /**
   * Whether events of this socket may change the connection's state. False for an old socket, and while a new attempt
   * is checking the TV.
   */
  private ownsConnectionState(socket: ArtSocket): boolean {
    return socket === this.socket && this.connectionState !== 'pre-check'
  }

  private opened(socket: ArtSocket): void {
    if (!this.ownsConnectionState(socket)) return
    if (this.connectionState !== 'authorized') this.updateConnectionState('awaiting_authorization')
  }

  /**
   * Whether the socket leads to the TV that was checked before it was opened. The router may have exchanged two TVs'
   * addresses in between. A later exchange breaks the socket. If no device information comes, the result is true,
   * because another TV would send its own.
   */
  private async recognised(socket: ArtSocket): Promise<boolean> {
    const { lan, limits } = this.services
    const checkedId = this.device?.id
    const answer = await fetchDeviceInformation(lan, socket.tv.ip, limits.probe).catch(() => null)
    const id = answer?.device?.id
    if (!id || !checkedId || id === checkedId) return true
    if (socket === this.socket) this.dropConnection()
    return false
  }

  private received(message: ParsedMessage, socket: ArtSocket): void {
    dispatchMessage(message, socket, this.dispatch).catch((error: unknown) =>
      console.error(`[Simple] A message from ${socket.tv.ip} could not be handled:`, error),
    )
  }

  private failed(error: Error, socket: ArtSocket): void {
    if (!this.ownsConnectionState(socket)) return
    const { connectionState } = this
    // Some TVs send an invalid close code while their viewer can still choose Allow. This doesn't count as an error.
    if (connectionState === 'awaiting_authorization' && error.message.includes('invalid status code 1005')) {
      socket.hadInvalidCloseCode = true
      return
    }
    const message = error.message || 'WebSocket connection failed'
    const context = { connectionState, errorMessage: message }
    this.services.errorLog.captureTvConnectionError(message, 'websocket_error', socket.tv, context)
    this.updateConnectionState('error')
  }

  private closed(code: number, reason: string, socket: ArtSocket): void {
    if (socket !== this.socket) return
    const { connectionState } = this
    this.leaveBreadcrumb('WebSocket closed for TV', 'warning', 'tv.disconnect', { code, reason })
    this.closeSocket()
    this.failUploads()
    if (connectionState === 'pre-check') return
    // Older TVs report a Deny only by closing the connection with this code.
    if (code === 1006 && this.pairing.isAsking && !socket.wentSilent && !socket.hadInvalidCloseCode) {
      this.services.tokens.noteRefusal(socket.tv)
    }
    this.updateConnectionState('disconnected')
  }

  /** Rejects all running uploads: without a connection, the TV can't confirm them any more. */
  private failUploads(): void {
    const error = codedError(
      'CONNECTION_LOST',
      `${NOT_CONNECTED_MESSAGE} - the connection closed during upload`,
    )
    this.services.transfers.rejectUploadsOn(this, error)
  }

  private authorized(tv: TvRecord): void {
    this.services.tokens.forgetRefusal(tv)
    this.isSwitchedOff = false
    this.artInterface = createArtInterfaceInfo()
    this.updateConnectionState('authorized')
    this.waitingForAuthorization.forEach((settle) => settle())
    this.services.waker.resolveAndRememberMac(tv).catch(() => {})
    void this.settings.preloadArtSettings()
  }

  /** Pairs with the TV again after it has rejected an old token. In all other cases, the connection pool reconnects. */
  private connectLater(delayMs: number): void {
    clearTimeout(this.pairAgainTimer)
    this.pairAgainTimer = setTimeout(() => {
      if (!this.currentTv) return
      this.connect(this.currentTv).catch((error: unknown) =>
        console.warn(`[Simple] Pairing again failed: ${messageOf(error)}`),
      )
    }, delayMs)
  }

  // Reporting

  private updateConnectionState(state: TvConnectionState): void {
    this.connectionState = state
    if (state === 'awaiting_authorization') {
      this.prompt.emitAuthorizationPrompt({ phase: 'connection_waiting_for_approval' })
    } else if (state === 'authorized') this.prompt.clearAuthorizationPrompt()
    else if (state === 'disconnected' || state === 'error') this.prompt.clearWaitingAuthorizationPrompt()
    this.reportConnection()
  }

  private reportConnection(): void {
    const { connectionState: state, currentTv: tv } = this
    this.emit('connection-change', { state, tv, tvKey: this.getTvKey() })
  }

  /** Handles a TV's message that another device has added or deleted pieces. */
  private changedByOthers({ content_id, content_id_list }: TvAnswer): void {
    this.art.noteChangeByOthers()
    const { items } = parseArtList({ content_list: content_id_list })
    const contentIds = uniqueContentIds([stringOrNull(content_id), ...items.map((item) => item.content_id)])
    if (this.currentTv && contentIds.length > 0) this.options.piecesGone?.(this.currentTv, contentIds)
  }

  private emit(...event: TvConnectionEvent): void {
    this.options.onEvent?.(...event)
  }

  private leaveBreadcrumb(
    message: string,
    level: 'info' | 'warning',
    category: string,
    details: Record<string, unknown>,
  ): void {
    const tvName = this.currentTv?.name
    const data = { tvName, tvIP: this.currentTv?.ip, ...details }
    void this.services.breadcrumbs.addBreadcrumbWithStorage({
      message: `${message}: ${tvName}`,
      level,
      category,
      data,
    })
  }
}
