import type { PlatformName } from '../desktop'

const SOON_MS = 5000

/**
 * Recognises links that come back to Orvella. If Chrome is both the user's browser and Orvella's, macOS may open a link
 * in Orvella's Chrome, although it was meant for the user's. Another try over the system would come back again, without
 * end.
 */
export class ReturnedLinks {
  private readonly opened = new Map<string, number>()

  constructor(
    private readonly platform: PlatformName,
    private readonly now = Date.now,
  ) {}

  noteOpened(address: string): void {
    this.opened.set(address, this.now())
  }

  hasReturned(address: string): boolean {
    const openedAt = this.opened.get(address)
    return this.platform === 'darwin' && openedAt !== undefined && this.now() - openedAt < SOON_MS
  }
}
