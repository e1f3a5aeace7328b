/** What the rest of the host asks of the walls' way to the account. */
export interface WallSyncPort {
  /** Moves wall setups of earlier versions into scenes, once in a run. */
  moveSetupsIntoScenes(): Promise<void>
  /** Brings this computer's walls and their scenes together with the account's. */
  reconcile(): Promise<unknown>
  /** After a change of any wall. */
  pushWalls(): Promise<unknown>
  /** A scene of a wall, by its id. */
  pushSetup(sceneId: string): Promise<unknown>
  deleteSetup(sceneId: string): Promise<unknown>
}

export const wallSyncStandIn: WallSyncPort = {
  async moveSetupsIntoScenes() {},
  async reconcile() {},
  async pushWalls() {},
  async pushSetup() {},
  async deleteSetup() {},
}
