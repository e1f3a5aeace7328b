import type { PlatformName } from '../../desktop'

const SOON_MS = 5000

/**
 * Recognises links that macOS has sent back to Orvella. If Orvella's windows and the user's browser are both Chrome,
 * macOS may open the user's links in Orvella's Chrome. If Orvella then passed such a link to macOS again, this would
 * never end.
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
