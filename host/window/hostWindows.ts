import type { DesktopWindow } from '../../platform/desktop'

/** Orvella's window: the onboarding window until onboarding is done, and the main window after that. */
export class HostWindows {
  mainWindow: DesktopWindow | null = null
  onboardingWindow: DesktopWindow | null = null
  /** True if Orvella was started without showing its window. */
  wasOpenedAsHidden = false
  /** Resolves when the first window has been opened. */
  readonly opened: Promise<void>
  noteOpened!: () => void

  constructor() {
    this.opened = new Promise((resolve) => (this.noteOpened = resolve))
  }

  mainOrOnboardingWindow(): DesktopWindow | null {
    return this.mainWindow ?? this.onboardingWindow
  }
}
