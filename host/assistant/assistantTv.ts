import type { TvConnectionState, TvRecord } from '../../shared/bridge/tv'
import type { Host } from '../host'
import { tvKeyOf } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'
import { savedRecordOrGiven } from '../tv/savedRecordOrGiven'
import { notConnectedError } from '../tv/tvErrors'
import type { WakeReason } from '../tv/wakeReason'
import type { Chat } from './chat'
import { ToolError } from './toolError'

/**
 * Says how an assistant connects the chat's TV again. Names the TV, because connect_tv without a name would connect the
 * primary TV, and the next picture would go there.
 */
export const adviceToConnect = (tv: TvRecord | null): string =>
  tv
    ? `Use connect_tv with the tv_name "${tvNameOf(tv)}"`
    : "Use connect_tv to connect to the person's Frame TV"

const noTvError = (tv: TvRecord | null, options?: ErrorOptions) =>
  new ToolError(`No TV is connected. ${adviceToConnect(tv)}, then try again.`, options)

/**
 * AI apps often keep the same adapter for weeks and use it for all conversations. After this pause, a question about
 * the TV probably begins a new conversation.
 */
const NEW_CONVERSATION_MS = 4 * 60 * 60_000

/** Finds and connects the TV that a chat works with. */
export class AssistantTv {
  constructor(private readonly host: Pick<Host, 'pool' | 'settings' | 'tvConnections'>) {}

  /**
   * Returns the TV that the chat has chosen with connect_tv. If it hasn't chosen one, returns the window's connected
   * TV, and keeps it for the chat. Null after disconnect_tv, or if the user has removed the TV.
   */
  tvOfChatOrWindow(chat: Chat): Promise<TvRecord | null> {
    return chat.tvKeyQueue.run(() => this.findTvOfChat(chat))
  }

  /**
   * Returns the chat's TV, for a tool that tells the assistant which TV is connected. If the chat hasn't chosen one
   * with connect_tv, or has chosen it in an earlier conversation, it first changes to the TV that is connected in the
   * window now.
   */
  switchToWindowTvUnlessChosen(chat: Chat): Promise<TvRecord | null> {
    return chat.tvKeyQueue.run(() => {
      if (Date.now() - chat.tvUsedAt > NEW_CONVERSATION_MS) chat.tvKey = undefined
      chat.windowTvKey = null
      return this.findTvOfChat(chat)
    })
  }

  private findTvOfChat(chat: Chat): TvRecord | null {
    chat.tvUsedAt = Date.now()
    const { pool, settings } = this.host
    const { selectedTVs } = settings.current().tv
    const hasChosen = chat.tvKey !== undefined
    const key = hasChosen ? chat.tvKey : chat.windowTvKey
    const tv = key ? { ip: '', deviceKey: key } : hasChosen ? null : pool.connectedTv?.currentTv
    // The user may have removed the chat's TV since its last use. The result is then null, also for the next calls, so
    // that a repeated call doesn't go to the window's TV.
    const saved = (tv && selectedTVs.find((one) => one === savedRecordOrGiven(tv, selectedTVs))) ?? null
    if (!hasChosen && saved) chat.windowTvKey = tvKeyOf(saved)
    return saved
  }

  stateOf(tv: TvRecord | null): TvConnectionState {
    return tv ? this.host.tvConnections.stateOf(tv) : 'disconnected'
  }

  /**
   * Connects the chat's TV if necessary, and returns its present record. Without a `wakeReason`, a TV that is off stays
   * off.
   */
  async connectTvOfChat(chat: Chat, wakeReason: WakeReason | null): Promise<TvRecord> {
    const tv = await this.tvOfChatOrWindow(chat)
    if (!tv) throw noTvError(tv)
    await this.connectOrThrowIfTvAsksForPermission(tv, wakeReason)
    return this.host.tvConnections.savedRecordOrGiven(tv)
  }

  /** Connects the TV if it isn't connected. Throws as soon as the TV asks for permission on its screen. */
  async connectOrThrowIfTvAsksForPermission(tv: TvRecord, wakeReason: WakeReason | null): Promise<void> {
    const { tvConnections } = this.host
    // Fails at once if the TV is already asking for permission. Another attempt to connect could make it ask once more.
    if (tvConnections.stateOf(tv) === 'awaiting_authorization') throw noTvError(tv)
    await new Promise<void>((resolve, reject) => {
      const onQuestion = () => reject(notConnectedError())
      tvConnections.reach(tv, wakeReason, { onQuestion }).then(resolve, reject)
    }).catch((cause: unknown) => {
      throw noTvError(tv, { cause })
    })
  }

  /** Whether the TV is connected and answers. If it doesn't answer, its connection is dropped. */
  async isConnectedAndAnswering(tv: TvRecord): Promise<boolean> {
    const { tvConnections } = this.host
    return tvConnections.isConnected(tv) && tvConnections.to(tv).isAnsweringElseDrop()
  }
}
