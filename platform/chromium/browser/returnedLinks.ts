import type { PlatformName } from '../../desktop'

const SOON_MS = 5000

/**
 * Recognises links that Orvella has passed to macOS, and that macOS has then opened in Orvella's own browser. This can
 * happen if Orvella and the user both use Chrome. Passing such a link to macOS again would start an endless loop.
 */
export class ReturnedLinks {
  private readonly opened = new Map<string, number>()

  constructor(
    private readonly platform: PlatformName,
    private readonly now = Date.now,
  ) {}

  recordPassedToSystem(address: string): void {
    this.opened.set(address, this.now())
  }

  /** Call this when a link arrives in Orvella's browser. True if Orvella has just passed this link to macOS. */
  wasSentBackByMacOS(address: string): boolean {
    const openedAt = this.opened.get(address)
    return this.platform === 'darwin' && openedAt !== undefined && this.now() - openedAt < SOON_MS
  }
}
