/** What the rest of the host asks of the tray. */
export interface TrayPort {
  /** False on a system without a place for one. */
  readonly exists: boolean
  /** After every change that its menu shows. */
  updateTrayContextMenu(): Promise<void>
}
