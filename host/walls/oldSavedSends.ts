import { messageOf } from '../../shared/messageOf'
import type { RecentSends } from './recentSends'
import type { SceneService } from '../scenes/sceneService'

/** Turns the recent sends that earlier versions of Orvella kept permanently into scenes. */
export class OldSavedSends {
  private move: Promise<void> | null = null

  constructor(
    private readonly recentSends: Pick<RecentSends, 'sendsSavedByUser' | 'remove'>,
    private readonly scenes: Pick<SceneService, 'createFromRecentSend'>,
  ) {}

  /**
   * Moves the sends only once in each run of Orvella; later calls return the same promise. Never throws: if the move
   * fails, the next call tries again.
   */
  moveIntoScenes(): Promise<void> {
    this.move ??= this.moveAll().catch((error: unknown) => {
      console.warn("[Walls] Couldn't move saved setups to scenes:", messageOf(error))
      this.move = null
    })
    return this.move
  }

  private async moveAll(): Promise<void> {
    for (const send of this.recentSends.sendsSavedByUser()) {
      const scene = await this.scenes.createFromRecentSend(send)
      if (scene) console.log(`[Walls] "${scene.name}" is a scene now`)
      await this.recentSends.remove(send.id)
    }
  }
}
