import type { DesktopPage } from '../../platform/desktop'
import type { Scene, SceneShowResult } from '../../shared/bridge/scenesAndWalls'
import type { ShownPiece } from '../walls/shownPieces'

/** What the walls ask of the scenes. */
export interface ScenesPort {
  get(id: string): Scene | null
  /** Most recently shown or made first. */
  wallScenes(wallId: string): Scene[]
  findOnWall(wallId: string, pieces: readonly ShownPiece[]): Scene | null
  markShown(id: string): Promise<unknown>
  rename(id: string, name: string): Promise<Scene | null>
  remove(id: string): Promise<boolean>
  /** Answers how many went. */
  removeForWall(wallId: string): Promise<number>
  /** The page hears how it goes. */
  show(id: string, page: DesktopPage | null): Promise<SceneShowResult[]>
}

export const scenesStandIn: ScenesPort = {
  get: () => null,
  wallScenes: () => [],
  findOnWall: () => null,
  markShown: async () => null,
  rename: async () => null,
  remove: async () => false,
  removeForWall: async () => 0,
  show: async () => [],
}
