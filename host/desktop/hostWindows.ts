import type { DesktopWindow } from '../../platform/desktop'

/** The one window that there is at a time: the onboarding window first, the main window afterwards. */
export class HostWindows {
  mainWindow: DesktopWindow | null = null
  gateWindow: DesktopWindow | null = null
  /** Settles once the start has opened its window. */
  readonly opened: Promise<void>
  noteOpened!: () => void

  constructor() {
    this.opened = new Promise((resolve) => (this.noteOpened = resolve))
  }

  getActiveWindow(): DesktopWindow | null {
    return this.mainWindow ?? this.gateWindow
  }
}
