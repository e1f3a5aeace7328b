/** What the rest of the host asks of the walls' way to the account. */
export interface WallSyncPort {
  /** Moves wall setups of earlier versions into scenes, once in a run. */
  moveSetupsIntoScenes(): Promise<void>
  /** Brings this computer's walls and their scenes together with the account's. */
  reconcile(): Promise<unknown>
}

export const wallSyncStandIn: WallSyncPort = {
  async moveSetupsIntoScenes() {},
  async reconcile() {},
}
