import { setTimeout as pause } from 'node:timers/promises'
import type { Lan } from '../../../platform/lan'
import type {
  TvAnswer,
  TvAuthorizationPrompt,
  TvConnectionChange,
  TvConnectionState,
  TvRecord,
} from '../../../shared/bridge/tv'
import { codedError, NOT_CONNECTED_MESSAGE } from '../../../shared/errorCodes'
import type { BreadcrumbService } from '../../storage/breadcrumbService'
import type { ErrorLogService } from '../../storage/errorLogService'
import { authorizationPromptFor, messageThatClosesPrompt } from './pairing/allowPromptTexts'
import type { ArtOnTv } from '../art/artOnTv'
import { artmodeValueOf } from '../art/artModeState'
import type { ArtSettings } from '../art/artSettings'
import { ArtSocket, type ArtSocketReceiver, type SocketState } from './messages/artSocket'
import { reportedStates, type ConnectionState } from './connectionState'
import { createTvSocket } from './messages/createTvSocket'
import type { ConnectionDiagnostics } from './diagnostics/connectionDiagnostics'
import { fetchDeviceAnswerOrThrow } from '../deviceInformation'
import type { ImageTransferService } from '../transfer/imageTransferService'
import { eventNameOf, type ParsedMessage } from './messages/tvMessage'
import { recordTvMessage } from './diagnostics/recordTvMessage'
import { ArtApplicationClient, type ArtApplicationContext } from './messages/artApplicationClient'
import type { SentRequests } from './messages/sentRequests'
import { checkTvAndGetToken, type PreCheckContext, type PreCheckResult } from './pairing/checkTvAndGetToken'
import type { ThumbnailRequests } from '../art/thumbnails/thumbnailRequests'
import { defaultTimeLimits, type TvTimeLimits } from '../timeLimits'
import { notConnectedError } from '../tvErrors'
import { NotAllowedError } from '../tvRefusals'
import type { TvTokenService } from './pairing/tvTokenService'
import type { WakeOnLanService } from './wakeOnLanService'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'

export type TvConnectionEvent =
  | [kind: 'connection-change', payload: TvConnectionChange]
  | [kind: 'authorization-prompt', payload: TvAuthorizationPrompt]
  | [kind: 'answer', answer: TvAnswer]

/** The services that all TV connections of the host share. */
export interface TvConnectionServices {
  lan: Lan
  tokens: TvTokenService
  transfers: ImageTransferService
  waker: Pick<WakeOnLanService, 'getMac' | 'resolveAndRememberMac'>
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
  piecesGone?: ArtApplicationContext['piecesGone']
}

/** A channel to the TV's art application, with what was known about the TV when the channel was opened. */
interface Channel extends PreCheckResult {
  socket: ArtSocket
  openedAt: number
  /**
   * True after the TV has sent "ms.channel.connect". If it then reports a timeout, nobody has answered its Allow
   * question. Before that, a timeout can mean that the TV has forgotten the token.
   */
  isGreeted: boolean
}

interface Caller {
  resolve(): void
  reject(failure: Error): void
  onQuestion: () => void
}

/**
 * The connection to a TV's art application. It pairs with the TV, and notices when the TV is gone. It never wakes the
 * TV.
 */
export class TvConnection {
  state: ConnectionState = 'off'
  /** What the user should know about the TV's Allow question now. It follows from the state. */
  prompt: TvAuthorizationPrompt | null = null
  /** Why the last attempt has failed, or why the connection was lost. Null if Orvella itself has ended it. */
  failure: Error | null = null
  /** The TV of the last attempt to connect, also after the connection has ended. */
  currentTv: TvRecord | null = null
  onArtmodeStatusChanged: ((value: string) => void) | null = null

  readonly art: ArtOnTv
  readonly settings: ArtSettings
  readonly thumbnails: ThumbnailRequests
  readonly diagnostics: ConnectionDiagnostics
  private readonly services: Required<TvConnectionServices>
  private readonly artApplication: ArtApplicationClient
  private readonly receiver: ArtSocketReceiver
  /** The callers of `connect` that wait for the running attempt. */
  private readonly callers: Caller[] = []
  /** The number of the last attempt. Work of earlier attempts stops when it sees that the number has changed. */
  private attempt = 0
  private channel: Channel | null = null
  private silence: NodeJS.Timeout | undefined
  /** How many channels in a row the TV has opened without saying whether it lets Orvella in. */
  private silentChannels = 0
  /** True if a saved token was replaced, and the TV hasn't let Orvella in since. */
  private hasReplacedToken = false
  /** True if the TV has refused Orvella, and hasn't let it in since. */
  private wasDenied = false

  constructor(
    services: TvConnectionServices,
    private readonly options: TvConnectionOptions = {},
  ) {
    this.services = { limits: defaultTimeLimits, now: Date.now, random: Math.random, ...services }
    this.diagnostics = services.diagnosticsOf(this)
    this.artApplication = new ArtApplicationClient({
      ...this.services,
      connection: this,
      recorder: this.diagnostics,
      socket: () => this.channel?.socket ?? null,
      tvIp: () => this.currentTv?.ip ?? null,
      artmodeChanged: (value) => this.onArtmodeStatusChanged?.(value),
      piecesGone: options.piecesGone,
    })
    this.art = this.artApplication.art
    this.settings = this.artApplication.settings
    this.thumbnails = this.artApplication.thumbnails
    this.receiver = {
      opened: (socket) => {
        if (socket === this.channel?.socket) this.changeState('waiting')
      },
      isRightTv: (socket) => this.isCheckedTvElseDrop(socket),
      received: (message, socket) => this.handleMessage(message, socket),
      closed: (socket, ...ending) => {
        if (socket === this.channel?.socket) this.handleChannelClosed(this.channel, ...ending)
      },
    }
  }

  /** The state, as the window and error reports call it. */
  get connectionState(): TvConnectionState {
    return reportedStates[this.state]
  }

  get isUsingStoredToken(): boolean {
    return this.channel?.isUsingStoredToken ?? false
  }

  get socketState(): SocketState | 'NO_SOCKET' {
    return this.channel?.socket.state ?? 'NO_SOCKET'
  }

  /** True as soon as the socket is open, although the TV may not have let Orvella in yet. */
  hasOpenSocket(): boolean {
    return this.channel?.socket.isOpen ?? false
  }

  /** The key of the TV that was connected last, or is being connected. Null before the first attempt. */
  getLastTvKey(): TvKey | null {
    return tvKeyOf(this.currentTv)
  }

  /**
   * True if the TV's viewer has chosen Deny, or has ignored the Allow question several times. Orvella connects to such
   * a TV only if the user wants it.
   */
  hasRefused(tv: TvRecord): boolean {
    return this.services.tokens.hasRefused(tv)
  }

  // Connecting

  /**
   * Connects the TV once. Resolves when the TV has let Orvella in. All callers share a running attempt and its outcome.
   * `onQuestion` is called if the TV shows its Allow question. Rejects at once while the TV is asleep.
   */
  connect(tv: TvRecord, onQuestion: Caller['onQuestion'] = () => {}): Promise<void> {
    if (this.state === 'ready') return Promise.resolve()
    if (this.state === 'asleep') return Promise.reject(notConnectedError())
    const outcome = new Promise<void>((resolve, reject) => this.callers.push({ resolve, reject, onQuestion }))
    if (this.state === 'off') void this.checkTvAndOpenChannel(tv)
    else if (this.state === 'asking') onQuestion()
    return outcome
  }

  /**
   * Drops the connection, and also withdraws any message about the TV's Allow question. Call this if the connection
   * won't be used again.
   */
  disconnectForGood(): void {
    this.endConnection(null)
  }

  /**
   * Drops the connection and ends a running attempt. Unlike `disconnectForGood`, leaves the message about an earlier
   * failed attempt. Call this if the socket may be dead although it looks open, for example after the computer has
   * slept.
   */
  dropConnection(): void {
    if (this.state !== 'off') this.endConnection(null)
  }

  /** Whether the TV still answers a request. If it is gone, the connection is dropped. */
  async isAnsweringElseDrop(): Promise<boolean> {
    const answer = await this.art.getSelectedPiece().catch(() => null)
    return answer !== null || !(await this.dropIfGone()).isGone
  }

  /**
   * Call this with the answer to a request that some TVs carry out without answering. Throws if there is no answer, and
   * the TV doesn't answer other requests either.
   */
  async throwIfUnansweredAndGone(answer: unknown): Promise<void> {
    if (!answer && !(await this.isAnsweringElseDrop())) throw notConnectedError()
  }

  /**
   * Call this if the TV has left a request unanswered. After a power cut, the connection still looks open for some
   * seconds. So this asks for the TV's device information, and drops the connection if no answer comes.
   *
   * A connection with an upload is kept, because the picture may fill a slow network. If the TV is really gone, the
   * heartbeat ends the upload.
   */
  async dropIfGone(): Promise<{ isGone: boolean }> {
    const { attempt, currentTv } = this
    const { lan, limits, transfers } = this.services
    const ask = () => fetchDeviceAnswerOrThrow(lan, currentTv?.ip ?? '', limits.probe).catch(() => null)
    // A connection that is already closing counts as gone, because a TV that falls asleep may never finish closing it.
    if (this.hasOpenSocket() && (await ask())) return { isGone: false }
    // Another caller may already be connecting the TV again.
    const isInUse = this.state === 'ready' || this.state === 'asleep'
    const isUploading = transfers.confirmations.hasUploadsOn(this)
    if (isInUse && attempt === this.attempt && !isUploading) this.dropConnection()
    return { isGone: true }
  }

  /**
   * Call this if the TV hasn't confirmed an upload in time. The art application of a TV can hang although the TV itself
   * still answers. If it can't even list its art, the connection is dropped, because a new one may help.
   */
  async dropIfHanging(): Promise<{ isHanging: boolean }> {
    const { attempt } = this
    const list = await this.art.getArtListOrThrow({ forceRefresh: true }).catch(() => null)
    if (list) return { isHanging: false }
    if (attempt === this.attempt) this.dropConnection()
    return { isHanging: true }
  }

  // From one state to the next

  /** The only place that changes the state. */
  private changeState(state: ConnectionState, failure: Error | null = null): void {
    this.state = state
    this.failure = failure
    clearTimeout(this.silence)
    if (state === 'waiting') this.silence = setTimeout(() => this.endSilentChannel(), this.longestSilence())
    if (state === 'asking')
      this.silence = setTimeout(
        () => this.endConnection(new NotAllowedError('ignored')),
        this.services.limits.question,
      )
    // While a channel is being opened, the last prompt stays, because the TV may ask again on this channel.
    if (state !== 'opening') this.updatePrompt()
    this.emit('connection-change', {
      state: this.connectionState,
      tv: this.currentTv,
      tvKey: this.getLastTvKey(),
    })
    if (state === 'asking') for (const { onQuestion } of this.callers) onQuestion()
    if (state !== 'ready' && state !== 'off') return
    for (const { resolve, reject } of this.callers.splice(0)) {
      if (state === 'ready') resolve()
      else reject(failure ?? notConnectedError())
    }
  }

  /**
   * How long the TV may take to say whether it lets Orvella in. Some TVs open the channel before their art application
   * runs, and such a channel may never become ready. So a new channel is soon opened. It gets more time than the last
   * one, because the TV may only be slow, or may be about to report that it has forgotten the token.
   */
  private longestSilence(): number {
    const { probe, question, staleToken } = this.services.limits
    return this.mayBeAsking()
      ? question
      : Math.min(staleToken + probe, probe * 2 ** (this.silentChannels + 1))
  }

  /**
   * Whether the TV may be asking its viewer although it hasn't told Orvella. Only older TVs do that, and only until they
   * have let Orvella in. From then on, Orvella knows their MAC address.
   */
  private mayBeAsking(): boolean {
    const tv = this.currentTv!
    return this.state === 'waiting' && !tv._is2024OrNewer && !this.services.waker.getMac(tv)
  }

  private endSilentChannel(): void {
    this.silentChannels += 1
    this.endConnection(new Error('The TV is not ready'))
  }

  private updatePrompt(): void {
    const before = this.prompt
    this.prompt = authorizationPromptFor(this.state, this.failure, this.currentTv, this.mayBeAsking())
    if (this.prompt?.phase === before?.phase) return
    this.emit('authorization-prompt', this.prompt ?? messageThatClosesPrompt(this.currentTv))
  }

  /**
   * Ends the connection or the running attempt. Nothing else changes the state to "off". If the TV's viewer hasn't
   * allowed Orvella, this is stored.
   */
  private endConnection(failure: Error | null): void {
    const { tokens } = this.services
    const reason = failure instanceof NotAllowedError && failure.reason
    if (reason === 'denied') {
      if (this.wasDenied) failure = new NotAllowedError('deniedAgain')
      this.wasDenied = true
      tokens.noteRefusal(this.currentTv!)
    }
    if (reason === 'ignored') tokens.countIgnoredAllowQuestion(this.currentTv!)
    this.attempt += 1
    this.closeChannel()
    this.changeState('off', failure)
  }

  /**
   * Checks the TV and opens a channel to it. Afterwards, the state is "opening", or "off" if this has failed. From then
   * on, the TV's messages change the state.
   */
  private async checkTvAndOpenChannel(tv: TvRecord, afterMs = 0): Promise<void> {
    const attempt = (this.attempt += 1)
    const isWanted = () => attempt === this.attempt
    this.closeChannel()
    this.currentTv = tv
    this.changeState('checking')
    const { otherTvAnswered = async () => {}, deviceIdReceived = async () => null } = this.options
    try {
      if (afterMs) await pause(afterMs)
      const checked = await checkTvAndGetToken(
        {
          ...this.services,
          isWanted,
          learned: (record) => void (this.currentTv = record),
          onQuestion: () => isWanted() && this.changeState('asking'),
          otherTvAnswered,
          deviceIdReceived,
        },
        tv,
      )
      // There must be no `await` from here until the new socket exists, or another attempt could start in between.
      if (!isWanted()) return
      this.leaveBreadcrumb('Connection attempt to TV', 'info', 'tv.connection', {
        is2024OrNewer: checked.tv._is2024OrNewer,
        hasToken: checked.token !== null,
      })
      const webSocket = createTvSocket(this.services.lan, checked.tv.ip, 'com.samsung.art-app', checked.token)
      const socket = new ArtSocket(webSocket, checked.tv, this.receiver, this.services)
      this.channel = { ...checked, socket, openedAt: this.services.now(), isGreeted: false }
      this.changeState('opening')
    } catch (error) {
      if (isWanted()) this.endConnection(error as Error)
    }
  }

  /** Handles the messages that say whether the TV lets Orvella in. */
  private handleChannelEvent(event: string | undefined): void {
    const channel = this.channel!
    const { tv, token, isUsingStoredToken } = channel
    const { tokens, limits, now } = this.services
    switch (event) {
      case 'ms.channel.connect':
        channel.isGreeted = true
        return
      case 'ms.channel.ready':
        return this.handleAllowed(tv)
      case 'ms.channel.unauthorized':
        // From an older TV, this isn't a refusal yet: its viewer can still choose Allow.
        if (!tv._is2024OrNewer) return this.changeState('asking')
        if (isUsingStoredToken) return this.replaceToken(channel)
        void tokens.clearTokenForTV(tv, token!)
        return this.endConnection(new NotAllowedError('denied'))
      case 'ms.channel.timeOut':
      case 'ms.channel.timeout': {
        // A TV that reports the timeout at once has forgotten the saved token, and hasn't asked its viewer.
        const isAtOnce = !channel.isGreeted && now() - channel.openedAt < limits.staleToken
        if (isUsingStoredToken && isAtOnce && !this.hasReplacedToken) return this.replaceToken(channel)
        return this.endConnection(new NotAllowedError('ignored'))
      }
    }
  }

  /** Deletes the saved token, and pairs with the TV again. */
  private replaceToken({ tv, token }: Channel): void {
    this.hasReplacedToken = true
    void this.services.tokens.clearTokenForTV(tv, token!)
    void this.checkTvAndOpenChannel(tv, this.services.limits.rePairing)
  }

  private handleAllowed(tv: TvRecord): void {
    // Some TVs say several times that they are ready.
    if (this.state === 'ready') return
    this.services.tokens.forgetRefusal(tv)
    this.hasReplacedToken = false
    this.wasDenied = false
    this.silentChannels = 0
    this.artApplication.forgetInterfaceAndArtMode()
    this.changeState('ready')
    this.services.waker.resolveAndRememberMac(tv).catch(() => {})
    void this.settings.readAndKeepForReports()
  }

  private handleChannelClosed({ tv }: Channel, code: number, reason: string, error: Error | null): void {
    const ending = { code, reason, error: error?.message }
    this.leaveBreadcrumb('WebSocket closed for TV', 'warning', 'tv.disconnect', ending)
    // Older TVs report "Deny" only by closing the connection with code 1006. With another code, the TV may only have
    // been switched off, so it may ask again later. If there is also an error, the TV has closed the connection with an
    // invalid code, and its viewer can still choose Allow.
    if (this.state === 'asking' && !error)
      return this.endConnection(new NotAllowedError(code === 1006 ? 'denied' : 'ignored'))
    if (error && this.state === 'opening') {
      // Errors in later states aren't logged: they only mean that the TV has lost its power or its network.
      const context = { connectionState: this.connectionState, errorMessage: error.message }
      this.services.errorLog.captureTvConnectionError(error.message, 'websocket_error', tv, context)
    }
    this.endConnection(error ?? new Error('The TV has closed the connection'))
  }

  /**
   * Whether the socket leads to the TV that was checked before. The router may have given this TV's address to another
   * TV in between. If another TV answers, this also drops the connection. If no answer comes, the result is true: the TV
   * may only be too busy to send its device information.
   */
  private async isCheckedTvElseDrop(socket: ArtSocket): Promise<boolean> {
    const { lan, limits } = this.services
    const checkedId = this.channel?.device?.id
    const answer = await fetchDeviceAnswerOrThrow(lan, socket.tv.ip, limits.probe).catch(() => null)
    const id = answer?.device?.id
    if (!id || !checkedId || id === checkedId) return true
    if (socket === this.channel?.socket) this.dropConnection()
    return false
  }

  /** Closes the channel. Its uploads fail, because the TV can't confirm them any more. */
  private closeChannel(): void {
    this.art.noteChangeByOthers()
    this.channel?.socket.close()
    this.channel = null
    const error = codedError(
      'CONNECTION_LOST',
      `${NOT_CONNECTED_MESSAGE} - the connection closed during upload`,
    )
    this.services.transfers.confirmations.rejectUploadsOn(this, error)
  }

  // Messages

  private handleMessage(parsed: ParsedMessage, socket: ArtSocket): void {
    recordTvMessage(parsed, this.diagnostics)
    const { message, answer } = parsed
    if (!message) return
    try {
      if (answer) this.artApplication.handleMessage(answer, socket)
      else if (socket === this.channel?.socket) this.handleChannelEvent(message.event)
    } finally {
      const event = answer ? eventNameOf(answer) : ''
      if (event === 'go_to_standby' && this.state === 'ready') this.changeState('asleep')
      const isOn = event.includes('wakeup') || (answer && artmodeValueOf(answer) === 'on')
      if (isOn && this.state === 'asleep') this.changeState('ready')
      if (answer) this.emit('answer', answer)
    }
  }

  /** `key` is Samsung's name of a key on the remote control, such as KEY_POWER. */
  async pressRemoteKey(key: string): Promise<void> {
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

  private send(data: string | Uint8Array): Promise<void> {
    return this.channel?.socket.send(data) ?? Promise.reject(notConnectedError())
  }

  // Reporting

  private emit(...event: TvConnectionEvent): void {
    this.options.onEvent?.(...event)
  }

  private leaveBreadcrumb(
    message: string,
    level: 'info' | 'warning',
    category: string,
    details: Record<string, unknown>,
  ): void {
    const tvName = this.currentTv && tvNameOf(this.currentTv)
    const data = { tvName, tvIP: this.currentTv?.ip, ...details }
    void this.services.breadcrumbs.addBreadcrumbWithStorage({
      message: `${message}: ${tvName}`,
      level,
      category,
      data,
    })
  }
}
