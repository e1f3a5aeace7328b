import type { Lan } from '../../../platform/lan'
import type { TvConnectionState, TvRecord } from '../../../shared/bridge/tv'
import type { AllowPrompt } from './allowPrompt'
import type { ArtSocket } from './artSocket'
import { detectModel, requiresToken, type DeviceInformation } from '../deviceInformation'
import type { TvTimeLimits } from '../timeLimits'
import type { TvTokenService } from './tvTokenService'

export interface PairingContext {
  /**
   * Whether messages on this socket may change the connection's state. False for an old socket, and while a new attempt
   * is checking the TV.
   */
  ownsConnectionState(socket: ArtSocket): boolean
  lan: Lan
  /** The device information that the TV gave at the start of this attempt to connect. */
  device(): DeviceInformation | null
  updateConnectionState(state: TvConnectionState): void
  dropSocket(): void
  /** Connects to the same TV again after a delay, unless another attempt or a disconnect comes first. */
  connectLater(delayMs: number): void
  authorized(tv: TvRecord): void
  prompt: Pick<AllowPrompt, 'emitAuthorizationPrompt'>
  tokens: Pick<TvTokenService, 'clearTokenForTV' | 'noteRefusal'>
  limits: Pick<TvTimeLimits, 'staleToken' | 'rePairing' | 'modelQuestion'>
  now(): number
}

/** Handles the messages on an open channel that say whether the TV allows Orvella. */
export class Pairing {
  isUsingStoredToken = false
  /**
   * True while an older TV shows the question whether to allow Orvella. Stays true if the connection ends during the
   * question. False for newer TVs, because they ask before the channel opens.
   */
  isAsking = false
  private offeredToken: string | null = null
  private authStartedAt = 0
  private sawChannelConnect = false
  private staleTokenRetriedFor: string | null = null
  /** True once the TV has allowed Orvella or reported a timeout. An "unauthorized" message makes it false again. */
  private isDecided = false

  constructor(private readonly context: PairingContext) {}

  begin(offer: { token: string | null; isUsingStoredToken: boolean }): void {
    this.isUsingStoredToken = offer.isUsingStoredToken
    this.offeredToken = offer.token
    this.authStartedAt = this.context.now()
    this.sawChannelConnect = false
    this.isAsking = false
  }

  /**
   * Returns a promise only for an "unauthorized" message: its meaning depends on the TV's model, which may have to be
   * requested first.
   */
  handleChannelEvent(event: string | undefined, socket: ArtSocket): void | Promise<void> {
    if (!this.context.ownsConnectionState(socket)) return
    switch (event) {
      case 'ms.channel.connect':
        this.sawChannelConnect = true
        return this.context.updateConnectionState('awaiting_authorization')
      case 'ms.channel.ready':
        this.staleTokenRetriedFor = null
        this.isDecided = true
        this.isAsking = false
        return this.context.authorized(socket.tv)
      case 'ms.channel.unauthorized':
        return this.refused(socket)
      case 'ms.channel.timeOut':
      case 'ms.channel.timeout':
        return this.timedOut(socket)
    }
  }

  private async refused(socket: ArtSocket): Promise<void> {
    this.isDecided = false
    this.isAsking = !socket.tv._is2024OrNewer
    const { lan, device, limits } = this.context
    const model = await detectModel(lan, socket.tv, device(), limits.modelQuestion)
    if (!this.context.ownsConnectionState(socket) || this.isDecided) return
    // Older TVs send "unauthorized" while their viewer can still choose Allow.
    if (!requiresToken(model)) return this.context.updateConnectionState('awaiting_authorization')
    if (this.isUsingStoredToken) return this.pairAgain(socket)
    this.context.tokens.noteRefusal(socket.tv)
    this.context.prompt.emitAuthorizationPrompt({ phase: 'authorization_rejected', is2024OrNewer: true })
    this.forgetToken(socket)
    this.context.updateConnectionState('disconnected')
  }

  /**
   * Handles a timeout message. If a saved token was used and the message comes at once, the TV no longer accepts the
   * token and hasn't asked its viewer. So the token is deleted, and a new one is requested.
   */
  private timedOut(socket: ArtSocket): void {
    this.isDecided = true
    this.isAsking = false
    const isStaleApproval =
      this.isUsingStoredToken &&
      !this.sawChannelConnect &&
      this.context.now() - this.authStartedAt < this.context.limits.staleToken &&
      socket.tv.ip !== this.staleTokenRetriedFor
    if (isStaleApproval) {
      this.staleTokenRetriedFor = socket.tv.ip
      return this.pairAgain(socket)
    }
    this.context.prompt.emitAuthorizationPrompt({ phase: 'authorization_timed_out' })
    this.context.updateConnectionState('disconnected')
  }

  private pairAgain(socket: ArtSocket): void {
    this.forgetToken(socket)
    this.context.dropSocket()
    this.context.updateConnectionState('disconnected')
    this.context.connectLater(this.context.limits.rePairing)
  }

  private forgetToken(socket: ArtSocket): void {
    if (this.offeredToken) void this.context.tokens.clearTokenForTV(socket.tv, this.offeredToken)
    this.isUsingStoredToken = false
  }
}
