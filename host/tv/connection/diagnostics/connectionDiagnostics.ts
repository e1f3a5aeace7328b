import { hostname } from 'node:os'
import type { Lan } from '../../../../platform/lan'
import type {
  TvAnswer,
  TvAuthorizationPrompt,
  TvConnectionState,
  TvRecord,
} from '../../../../shared/bridge/tv'
import { messageOf } from '../../../../shared/messageOf'
import { tvNameOrNull } from '../../../../shared/tvName'
import type { summarizeArtCapabilities } from '../../art/artCapabilities'
import type { ArtOnTv } from '../../art/artOnTv'
import type { ArtSettings } from '../../art/artSettings'
import type { ThumbnailRequests } from '../../art/thumbnails/thumbnailRequests'
import { fetchDeviceAnswerOrThrow } from '../../deviceInformation'
import {
  buildArtListSummary,
  chooseThumbnailProbes,
  summarizeArtSettingsWithoutValues,
  summarizeRawPayload,
  type ThumbnailProbeTarget,
} from './diagnosticSummaries'
import type { SocketState } from '../messages/artSocket'
import type { ConnectionRecorder, DiagnosticEntry } from './connectionRecorder'
import type { ImageTransferService } from '../../transfer/imageTransferService'
import type { TvTimeLimits } from '../../timeLimits'
import { notConnectedError } from '../../tvErrors'

/** What an error report needs from a TV connection. */
export interface DiagnosedConnection {
  art: Pick<
    ArtOnTv,
    'getApiVersionOrAssumed' | 'apiVersionAssumed' | 'capabilities' | 'getSelectedPiece' | 'getArtListOrEmpty'
  >
  settings: Pick<ArtSettings, 'getSlideshowStatus' | 'whenConnected'>
  thumbnails: Pick<ThumbnailRequests, 'tryToLoadThumbnail'>
  currentTv: TvRecord | null
  connectionState: TvConnectionState
  socketState: SocketState | 'NO_SOCKET'
  hasOpenSocket(): boolean
  prompt: TvAuthorizationPrompt | null
  isUsingStoredToken: boolean
}

/** The state of a connection and its TV, for a report. Missing fields weren't requested or couldn't be read. */
export interface TvDiagnosticInfo {
  timestamp: string
  platform: string
  arch: string
  nodeVersion: string
  hostname: string
  currentConnectionState: TvConnectionState
  websocket: { hasSocket: boolean; readyState: string; isOpen: boolean }
  authorizationPromptState: { phase: string; waiting: boolean; terminal: boolean } | null
  isUsingStoredToken: boolean
  cachedArtSettings: ReturnType<typeof summarizeArtSettingsWithoutValues> | null
  recentSlideshowDiagnostics: object[]
  recentThumbnailDiagnostics?: object[]
  recentWebSocketFrameDiagnostics?: object[]
  recentUploadDiagnostics?: object[]
  httpConnectivity?:
    { reachable: true; status: number; statusText: string } | { reachable: false; error: string }
  tvDeviceInfo?: Record<'name' | 'modelName' | 'type' | 'frameTVSupport' | 'firmwareVersion', unknown>
  apiVersion?: string
  apiVersionError?: string
  currentArt?: TvAnswer | null
  currentArtError?: string
  liveSlideshowStatus?: unknown
  liveSlideshowStatusError?: string
  apiVersionAssumed?: boolean
  artCapabilities?: ReturnType<typeof summarizeArtCapabilities>
  artListSummary?: ReturnType<typeof buildArtListSummary>
  thumbnailProbeTargets?: Omit<ThumbnailProbeTarget, 'matteId'>[]
  thumbnailProbeResults?: object[]
  thumbnailProbeError?: string
}

export interface DiagnosticsOptions {
  lan: Lan
  limits: Pick<TvTimeLimits, 'probe'>
  transfers: Pick<ImageTransferService, 'getRecentUploadDiagnostics'>
  now?: () => number
}

/** Keeps the last `size` entries. */
class Ring {
  private readonly entries: object[] = []

  constructor(private readonly size: number) {}

  add(entry: object): void {
    this.entries.push(entry)
    if (this.entries.length > this.size) this.entries.shift()
  }

  newest(count: number): object[] {
    return this.entries.slice(-count)
  }
}

/** Records the last events of one connection, and asks its TV for more details when somebody makes a report. */
export class ConnectionDiagnostics implements ConnectionRecorder {
  private readonly slideshows = new Ring(10)
  private readonly thumbnails = new Ring(10)
  private readonly frames = new Ring(15)
  private readonly now: () => number

  constructor(
    private readonly connection: DiagnosedConnection,
    private readonly options: DiagnosticsOptions,
  ) {
    this.now = options.now ?? Date.now
  }

  recordSlideshow(entry: DiagnosticEntry): void {
    this.slideshows.add(this.withConnectionState(entry))
  }

  recordThumbnail(entry: DiagnosticEntry): void {
    this.thumbnails.add(this.withConnectionState(entry))
  }

  recordMessage(entry: DiagnosticEntry): void {
    this.frames.add(this.withConnectionState(entry))
  }

  /** Asks the TV for its device information. Never fails. */
  private async describeConnectionAndTv(tv: TvRecord): Promise<TvDiagnosticInfo> {
    const info = this.describeConnection()
    try {
      const { lan, limits } = this.options
      const { status, statusText, device } = await fetchDeviceAnswerOrThrow(lan, tv.ip, limits.probe)
      info.httpConnectivity = { reachable: true, status, statusText }
      if (status === 200) {
        info.tvDeviceInfo = {
          name: device?.name,
          modelName: device?.modelName,
          type: device?.type,
          frameTVSupport: device?.FrameTVSupport,
          firmwareVersion: device?.firmwareVersion,
        }
      }
    } catch (error) {
      info.httpConnectivity = { reachable: false, error: messageOf(error) }
    }
    return info
  }

  /**
   * Returns the state of the connection and its TV for an error report. `includeHeavyDiagnostics` also reads the TV's
   * art list and up to two thumbnails, which takes seconds. Never rejects.
   */
  async gatherDiagnosticInfo({ includeHeavyDiagnostics = false } = {}): Promise<TvDiagnosticInfo> {
    // The recorded events are copied first, because the requests below add new events.
    const rings = includeHeavyDiagnostics && {
      recentThumbnailDiagnostics: this.thumbnails.newest(5),
      recentWebSocketFrameDiagnostics: this.frames.newest(8),
      recentUploadDiagnostics: this.options.transfers.getRecentUploadDiagnostics(),
    }
    const tv = this.connection.currentTv
    const info = { ...(tv ? await this.describeConnectionAndTv(tv) : this.describeConnection()), ...rings }
    if (!this.isLive) return info
    await this.addAnswersOfTv(info)
    if (includeHeavyDiagnostics) await this.addArtListAndThumbnails(info)
    return info
  }

  private describeConnection(): TvDiagnosticInfo {
    const { connection } = this
    const prompt = connection.prompt
    const { whenConnected } = connection.settings
    return {
      timestamp: new Date(this.now()).toISOString(),
      platform: process.platform,
      arch: process.arch,
      nodeVersion: process.version,
      hostname: hostname(),
      currentConnectionState: connection.connectionState,
      websocket: {
        hasSocket: connection.socketState !== 'NO_SOCKET',
        readyState: connection.socketState,
        isOpen: connection.hasOpenSocket(),
      },
      authorizationPromptState: prompt && {
        phase: prompt.phase,
        waiting: prompt.waiting,
        terminal: prompt.terminal,
      },
      isUsingStoredToken: connection.isUsingStoredToken,
      cachedArtSettings: whenConnected && summarizeArtSettingsWithoutValues(whenConnected, this.now()),
      recentSlideshowDiagnostics: this.slideshows.newest(5),
    }
  }

  private async addAnswersOfTv(info: TvDiagnosticInfo): Promise<void> {
    const { connection } = this
    const questions = {
      apiVersion: () => connection.art.getApiVersionOrAssumed(),
      currentArt: () => connection.art.getSelectedPiece(),
      liveSlideshowStatus: () => connection.settings.getSlideshowStatus(),
    }
    for (const [field, ask] of Object.entries(questions)) {
      try {
        this.assertLive()
        Object.assign(info, { [field]: await ask() })
      } catch (error) {
        Object.assign(info, { [`${field}Error`]: messageOf(error) })
      }
    }
    info.apiVersionAssumed = connection.art.apiVersionAssumed
    info.artCapabilities = connection.art.capabilities
  }

  private async addArtListAndThumbnails(info: TvDiagnosticInfo): Promise<void> {
    try {
      this.assertLive()
      const items = await this.connection.art.getArtListOrEmpty()
      info.artListSummary = buildArtListSummary(items)
      const targets = chooseThumbnailProbes(info.currentArt, items)
      info.thumbnailProbeTargets = targets.map(({ matteId: _, ...target }) => target)
      info.thumbnailProbeResults = []
      for (const target of targets) {
        this.assertLive()
        info.thumbnailProbeResults.push(await this.runThumbnailDiagnosticProbe(target))
      }
    } catch (error) {
      info.thumbnailProbeError = messageOf(error)
    }
  }

  private async runThumbnailDiagnosticProbe(target: ThumbnailProbeTarget): Promise<object> {
    const { contentId, categoryId, title, matteId } = target
    const about = { source: `diagnostic-report:${target.source}`, categoryId, title, matteId }
    const startedAt = this.now()
    const picture = await this.connection.thumbnails.tryToLoadThumbnail(contentId, about)
    const elapsedMs = this.now() - startedAt
    return { ...about, contentId, success: picture !== null, elapsedMs, dataUriLength: picture?.length ?? 0 }
  }

  private get isLive(): boolean {
    return this.connection.connectionState === 'authorized' && this.connection.hasOpenSocket()
  }

  /** Throws if the connection is lost. */
  private assertLive(): void {
    if (!this.isLive) throw notConnectedError()
  }

  private withConnectionState({ payload, ...entry }: DiagnosticEntry): object {
    const { currentTv: tv, connectionState, socketState } = this.connection
    return {
      timestamp: new Date(this.now()).toISOString(),
      connectionState,
      websocketReadyState: socketState,
      tv: tv && {
        name: tvNameOrNull(tv),
        ip: tv.ip,
        modelName: tv.modelName || tv._detectedModel || null,
      },
      ...entry,
      ...(payload && { payload: summarizeRawPayload(payload) }),
    }
  }
}
