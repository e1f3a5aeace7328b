import type { TvAnswer, TvRecord } from '../../../../shared/bridge/tv'
import { parseJsonObjectOrThrow } from '../../../../shared/jsonObject'
import { messageOf } from '../../../../shared/messageOf'
import { tvKeyOf } from '../../../../shared/tvKeys'
import { createEmptyArtInterfaceInfo } from '../../art/artInterfaceInfo'
import { artmodeValueOf, ArtModeState } from '../../art/artModeState'
import { ArtOnTv, reportedPieceIds } from '../../art/artOnTv'
import { ArtSettings } from '../../art/artSettings'
import { SettingRequests } from '../../art/settingRequests'
import { ThumbnailRequests } from '../../art/thumbnails/thumbnailRequests'
import type { ImageTransferService } from '../../transfer/imageTransferService'
import type { UploadConnection } from '../../transfer/upload'
import { reportedHostOrKnown } from '../../tvAddress'
import type { TvTimeLimits } from '../../timeLimits'
import type { Lan } from '../../../../platform/lan'
import { ArtRequests, DELETED_EVENTS } from './artRequests'
import type { ArtSocket } from './artSocket'
import type { ConnectionRecorder } from '../diagnostics/connectionRecorder'
import type { SentRequests } from './sentRequests'
import { eventNameOf, requestIdOf } from './tvMessage'

export interface ArtApplicationContext {
  /**
   * The connection to the TV. If the TV reports a new picture, this can only confirm an upload over the same
   * connection.
   */
  connection: UploadConnection
  /** The socket that is in use now. */
  socket(): ArtSocket | null
  tvIp(): string | null
  artmodeChanged(value: string): void
  /**
   * Called with the ids of pieces that another device has deleted or added. Earlier pieces with these ids are no longer
   * on the TV.
   */
  piecesGone?(tv: TvRecord, contentIds: readonly string[]): void
  recorder: ConnectionRecorder
  lan: Lan
  transfers: ImageTransferService
  sentRequests: SentRequests
  limits: TvTimeLimits
  now(): number
  random(): number
}

/** Sends requests to the art application of one TV, and handles the messages that the application sends by itself. */
export class ArtApplicationClient {
  readonly art: ArtOnTv
  readonly settings: ArtSettings
  readonly thumbnails: ThumbnailRequests
  private readonly artMode: ArtModeState
  private artInterface = createEmptyArtInterfaceInfo()

  constructor(private readonly context: ArtApplicationContext) {
    this.artMode = new ArtModeState((value) => context.artmodeChanged(value), context.now)
    const common = { ...context, artMode: this.artMode, artInterface: () => this.artInterface }
    this.art = new ArtOnTv({ ...common, requests: new ArtRequests(common) })
    this.settings = new ArtSettings({ ...common, requests: new SettingRequests(common) })
    this.thumbnails = new ThumbnailRequests({
      ...common,
      getApiVersionOrAssumed: () => this.art.getApiVersionOrAssumed(),
    })
  }

  /**
   * Call this for each new connection. While the TV wasn't connected, it may have been updated or switched to a
   * programme.
   */
  forgetInterfaceAndArtMode(): void {
    this.artInterface = createEmptyArtInterfaceInfo()
    this.artMode.forget()
  }

  /**
   * Updates running uploads, the cached art list and the Art Mode status with what a TV's message says. Requests that
   * wait for the message get it from `ArtSocket`. A message on an old socket can still confirm an upload, but doesn't
   * change the Art Mode status: the new socket may have reported a later one.
   */
  handleMessage(answer: TvAnswer, socket: ArtSocket): void {
    this.handleUploadsAndPieces(answer, socket.tv)
    if (socket !== this.context.socket()) return
    const event = eventNameOf(answer)
    const value = artmodeValueOf(answer)
    if (value) this.artMode.noteReportedValue(value)
    if (event === 'go_to_standby') this.artMode.forget()
    if (event.includes('wakeup')) this.settings.getArtmodeStatusOrLastKnown().catch(() => {})
  }

  private handleUploadsAndPieces(answer: TvAnswer, tv: TvRecord): void {
    const { connection, transfers, sentRequests } = this.context
    const id = requestIdOf(answer)
    const event = eventNameOf(answer)
    if (event === 'image_added') {
      const { confirmations } = transfers
      const { isCertainlyOurs } = confirmations.handleImageAdded(id, answer, connection, tvKeyOf(tv)!)
      if (!isCertainlyOurs) this.handleChangeByOthers(answer, tv)
    } else if (DELETED_EVENTS.includes(event)) {
      if (!sentRequests.has(id)) this.handleChangeByOthers(answer, tv)
    } else if (event === 'error') transfers.confirmations.handleErrorFromTv(id, answer.error_code)
    else if (event === 'ready_to_use') {
      try {
        const connInfo = parseJsonObjectOrThrow(answer.conn_info)
        const host = reportedHostOrKnown(connInfo, tv.ip)
        transfers.handleReadyToUse(id, { ...connInfo, ip: host, host })
      } catch (error) {
        const problem = messageOf(error)
        console.warn(`[Simple] ${tv.ip} is ready for a picture, but its address can't be read: ${problem}`)
      }
    }
  }

  /** Handles a message that another device has added or deleted pieces. */
  private handleChangeByOthers(answer: TvAnswer, tv: TvRecord): void {
    this.art.noteChangeByOthers()
    const contentIds = reportedPieceIds(answer)
    if (contentIds.length > 0) this.context.piecesGone?.(tv, contentIds)
  }
}
