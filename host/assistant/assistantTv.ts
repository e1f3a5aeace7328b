import { setTimeout } from 'node:timers/promises'
import type { SavedTv } from '../../shared/bridge/settings'
import type { TvConnectionState } from '../../shared/bridge/tv'
import type { WindowServices } from '../desktop/windowServices'
import type { AppSettingsService } from '../storage/appSettingsService'
import { borrowMainConnection, type Borrowed } from '../tv/borrowing'
import { asSavedTv, isSameTv } from '../tv/identity'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import { ToolError } from './toolError'

const ASKING_POLL_MS = 250
const NO_TV = "No TV is connected. Use connect_tv to connect to the person's Frame TV, then try again."

const borrower = {
  reason: 'an AI assistant',
  waitsAs: 'person',
  noWindow: NO_TV,
  notOnTv: NO_TV,
} as const

interface Context {
  ofWindow: Pick<WindowServices, 'mainConnection'>
  settings: Pick<AppSettingsService, 'getSettings'>
}

/**
 * The TV that assistants work on. A screen of the window may take the main connection back to its own TV between two
 * requests, so the choice is kept here, from connect_tv to disconnect_tv. Without one it is the TV that is connected.
 */
export class AssistantTv {
  private chosen: SavedTv | null = null

  constructor(private readonly context: Context) {}

  get connection(): SimpleTvConnection | null {
    return this.context.ofWindow.mainConnection
  }

  /** Counts from the attempt on: what follows a failed one must not land on the TV that was connected before. */
  choose(tv: SavedTv | null): void {
    this.chosen = tv
  }

  /** Where the next picture would go. Fails for the assistant when there is no such TV. */
  async current(): Promise<SavedTv> {
    const { selectedTVs } = (await this.context.settings.getSettings()).tv
    if (this.chosen) {
      // Its address may have changed since, and its user may have removed it.
      const saved = asSavedTv(this.chosen, selectedTVs)
      if (selectedTVs.includes(saved)) return saved
      this.chosen = null
    }
    const { connection } = this
    if (connection?.connectionState !== 'authorized' || !connection.currentTv) throw new ToolError(NO_TV)
    return asSavedTv(connection.currentTv, selectedTVs) as SavedTv
  }

  /** What keeps the TV from being used while its viewer hasn't answered it yet; null when nothing does. */
  async waitingState(): Promise<TvConnectionState | null> {
    const { connection } = this
    const state = connection?.connectionState
    if (state !== 'awaiting_authorization' || !this.chosen) return null
    return isSameTv(connection!.currentTv, await this.current()) ? state : null
  }

  /** Connects the TV if need be, and keeps the connection on it until the work is done. */
  async use<T>(work: (connection: Borrowed, tv: SavedTv) => Promise<T>, wanted?: SavedTv): Promise<T> {
    const tv = wanted ?? (await this.current())
    if (await this.waitingState()) throw new ToolError(NO_TV)
    let hasBegun = false
    try {
      return await borrowMainConnection(this.context.ofWindow, tv, borrower, (connection, connected) => {
        hasBegun = true
        return work(connection, connected)
      })
    } catch (error) {
      const isLost = error instanceof Error && error.message === NO_TV
      throw hasBegun && !isLost ? error : new ToolError(NO_TV, { cause: error })
    }
  }

  /** Until its viewer has chosen, or the assistant has turned to another TV. */
  async stayWhileAsking(tv: SavedTv): Promise<void> {
    while (this.chosen === tv && this.connection?.connectionState === 'awaiting_authorization') {
      await setTimeout(ASKING_POLL_MS)
    }
  }

  /** For connecting itself, which has to outlast its answer while the TV asks its viewer. */
  hold<T>(work: () => Promise<T>): Promise<T> {
    const { connection } = this
    if (!connection) throw new ToolError(NO_TV)
    return connection.whileInUse(borrower.reason, work, { waitsAs: borrower.waitsAs })
  }
}
