import { AsyncLocalStorage } from 'node:async_hooks'
import { setTimeout } from 'node:timers/promises'
import type { SavedTv } from '../../shared/bridge/settings'
import type { TvConnectionState, TvRecord } from '../../shared/bridge/tv'
import type { WindowServices } from '../desktop/windowServices'
import type { AppSettingsService } from '../storage/appSettingsService'
import { borrowMainConnection, type Borrowed } from '../tv/borrowing'
import { asSavedTv, isSameTv } from '../tv/identity'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import { ToolError } from './toolError'

const LOOK_MS = 250
const LOOKS = 4
const NO_TV = "No TV is connected. Use connect_tv to connect to the person's Frame TV, then try again."

const borrower = {
  reason: 'an AI assistant',
  waitsAs: 'person',
  noWindow: NO_TV,
  notOnTv: NO_TV,
} as const

interface Context {
  ofWindow: Pick<WindowServices, 'mainConnection'>
  settings: Pick<AppSettingsService, 'current'>
}

/** The name of the AI app whose call is being carried out. */
export const callingApp = new AsyncLocalStorage<string | null>()

export const isOnItsWay = (state: TvConnectionState): boolean =>
  ['pre-check', 'connecting', 'awaiting_authorization'].includes(state)

/**
 * The TV that assistants work on. A screen of the window or another AI app may take the main connection to its own TV
 * between two requests, so each app's choice is kept here, from connect_tv to disconnect_tv. Without one it is the TV
 * that is connected.
 */
export class AssistantTv {
  private readonly choices = new Map<string | null, SavedTv>()

  constructor(private readonly context: Context) {}

  get connection(): SimpleTvConnection | null {
    return this.context.ofWindow.mainConnection
  }

  get choice(): SavedTv | null {
    return this.choices.get(callingApp.getStore() ?? null) ?? null
  }

  set choice(tv: SavedTv | null) {
    const app = callingApp.getStore() ?? null
    if (tv) this.choices.set(app, tv)
    else this.choices.delete(app)
  }

  /** How far the connection has come with a TV; left out, with the one that assistants work on. */
  stateOf(tv: TvRecord | null = this.choice): TvConnectionState {
    const { connection } = this
    if (!connection || (tv && !isSameTv(connection.currentTv, tv))) return 'disconnected'
    const { connectionState, currentTv, authorizationPromptState: prompt } = connection
    // Newer TVs ask their viewer before they open the channel.
    const asksForToken =
      connectionState === 'pre-check' &&
      prompt?.phase === 'token_waiting_for_approval' &&
      prompt.tv?.ip === currentTv?.ip
    return asksForToken ? 'awaiting_authorization' : connectionState
  }

  /** Where the next picture would go. Fails for the assistant when there is no such TV. */
  current(): SavedTv {
    const { selectedTVs } = this.context.settings.current().tv
    const chosen = this.choice
    if (chosen) {
      // Its address may have changed since, and its user may have removed it.
      const saved = asSavedTv(chosen, selectedTVs)
      if (selectedTVs.includes(saved)) return saved
      throw new ToolError(NO_TV)
    }
    const { connection } = this
    if (connection?.connectionState !== 'authorized' || !connection.currentTv) throw new ToolError(NO_TV)
    return asSavedTv(connection.currentTv, selectedTVs) as SavedTv
  }

  /**
   * Connects the TV if need be, and keeps the connection on it until the work is done. No assistant waits for a TV's
   * viewer.
   */
  async use<T>(work: (connection: Borrowed, tv: SavedTv) => Promise<T>, wanted?: SavedTv): Promise<T> {
    const tv = wanted ?? this.current()
    const isAsking = () => this.stateOf(tv) === 'awaiting_authorization'
    // Another attempt would take the question off the TV's screen.
    if (await staysTrue(isAsking, isAsking)) throw new ToolError(NO_TV)
    // After a refusal, connect_tv alone asks again.
    const hasRefused = this.connection?.hasRefused(tv) && this.stateOf(tv) !== 'authorized'
    if (hasRefused) throw new ToolError(NO_TV)
    let hasBegun = false
    let isOver = false
    const onStep = () => {
      if (isOver) throw new ToolError(NO_TV)
    }
    const borrowed = borrowMainConnection(
      this.context.ofWindow,
      tv,
      { ...borrower, onStep },
      (connection, connected) => {
        hasBegun = true
        return work(connection, connected)
      },
    )
    const unanswered = staysTrue(isAsking, () => !hasBegun && !isOver).then((isUnanswered) => {
      if (isUnanswered) throw new ToolError(NO_TV)
      return borrowed
    })
    try {
      return await Promise.race([borrowed, unanswered])
    } catch (error) {
      const isLost = error instanceof Error && error.message === NO_TV
      throw hasBegun && !isLost ? error : new ToolError(NO_TV, { cause: error })
    } finally {
      isOver = true
    }
  }

  // For connecting and disconnecting

  /** Keeps others from taking the connection elsewhere. */
  hold<T>(work: () => Promise<T>): Promise<T> {
    const { connection } = this
    if (!connection) throw new ToolError(NO_TV)
    return connection.whileInUse(borrower.reason, work, { waitsAs: borrower.waitsAs })
  }

  /** Until its viewer has chosen, or the assistant has turned to another TV. */
  async stayWhileAsking(tv: SavedTv): Promise<void> {
    while (isSameTv(this.choice, tv) && isOnItsWay(this.stateOf(tv))) await setTimeout(LOOK_MS)
  }
}

/** Whether something holds for a second: a TV that knows Orvella seems to ask, too, until it has let it in. */
async function staysTrue(holds: () => boolean, isWanted: () => boolean): Promise<boolean> {
  for (let looks = 0; looks < LOOKS; looks = holds() ? looks + 1 : 0) {
    if (!isWanted()) return false
    await setTimeout(LOOK_MS)
  }
  return true
}
