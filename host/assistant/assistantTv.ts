import type { TvConnectionState, TvRecord } from '../../shared/bridge/tv'
import type { Host } from '../host'
import { isAnswering } from '../tv/art/isAnswering'
import { fetchDeviceInformation } from '../tv/deviceInformation'
import { asSavedTv } from '../tv/identity'
import { defaultTimeLimits } from '../tv/timeLimits'
import { notConnectedError } from '../tv/tvErrors'
import type { Chat } from './chat'
import { ToolError } from './toolError'

const NO_TV = "No TV is connected. Use connect_tv to connect to the person's Frame TV, then try again."

/** The way from a chat to its TV. */
export class AssistantTv {
  constructor(
    private readonly host: Pick<Host, 'windowServices' | 'settings' | 'tvConnections' | 'tvLink'>,
  ) {}

  of(chat: Chat): TvRecord | null {
    const { windowServices, settings } = this.host
    const tv = chat.tv === undefined ? windowServices.pool?.connectedTv?.currentTv : chat.tv
    const { selectedTVs } = settings.current().tv
    // Its user may have removed it since.
    return (tv && selectedTVs.find((saved) => saved === asSavedTv(tv, selectedTVs))) ?? null
  }

  stateOf(tv: TvRecord | null): TvConnectionState {
    return tv ? this.host.tvConnections.stateOf(tv) : 'disconnected'
  }

  /** The chat's TV, once it is connected. */
  async connected(chat: Chat): Promise<TvRecord> {
    const tv = this.of(chat)
    if (!tv) throw new ToolError(NO_TV)
    await this.reach(tv)
    return tv
  }

  /** Connects the TV if its connection is lost. Fails as soon as the TV asks its viewer. */
  async reach(tv: TvRecord): Promise<void> {
    const { tvConnections } = this.host
    // To wait for this question to end would make the TV ask the next one.
    if (tvConnections.stateOf(tv) === 'awaiting_authorization') throw new ToolError(NO_TV)
    await new Promise<void>((resolve, reject) => {
      tvConnections.reach(tv, { onQuestion: () => reject(notConnectedError()) }).then(resolve, reject)
    }).catch((cause: unknown) => {
      throw new ToolError(NO_TV, { cause })
    })
  }

  /**
   * Whether the TV is connected and answers. A TV that has lost its power says no goodbye: its connection looks alive for
   * some seconds, and is ended here.
   */
  async answers(tv: TvRecord): Promise<boolean> {
    const { tvConnections, tvLink } = this.host
    if (!tvConnections.isConnected(tv)) return false
    const connection = tvConnections.to(tv)
    if (await isAnswering(connection)) return true
    // Its art application may only be busy, with somebody else's picture for instance.
    const { ip } = tvConnections.recordOf(tv)
    const { lan, limits = defaultTimeLimits } = tvLink
    const device = await fetchDeviceInformation(lan, ip, limits.probe).catch(() => null)
    if (!device) connection.resetForWake()
    return tvConnections.isConnected(tv)
  }
}
