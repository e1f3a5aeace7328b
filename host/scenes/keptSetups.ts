import { messageOf } from '../../shared/messageOf'
import type { WallSetupService } from '../walls/wallSetupService'
import type { SceneService } from './sceneService'

/** Makes scenes of the wall setups that earlier versions of Orvella have saved. */
export class KeptSetups {
  private move: Promise<void> | null = null

  constructor(
    private readonly setups: Pick<WallSetupService, 'savedSetups' | 'remove'>,
    private readonly scenes: Pick<SceneService, 'adoptWallSetup'>,
  ) {}

  /** Runs only once. Never throws: after a failure, the next call tries again. */
  moveIntoScenes(): Promise<void> {
    this.move ??= this.moveAll().catch((error: unknown) => {
      console.warn("[Walls] Couldn't move saved setups to scenes:", messageOf(error))
      this.move = null
    })
    return this.move
  }

  private async moveAll(): Promise<void> {
    for (const setup of this.setups.savedSetups()) {
      const scene = await this.scenes.adoptWallSetup(setup)
      if (scene) console.log(`[Walls] "${scene.name}" is a scene now`)
      await this.setups.remove(setup.id)
    }
  }
}
