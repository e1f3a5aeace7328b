import type { PlatformName } from '../desktop'

const SOON_MS = 5000

/**
 * macOS knows programs, but not their profiles. If Chrome is both the user's browser and Orvella's, a link that the
 * system was told to open can land in Orvella's copy. Given to the system once more, it would come back for ever.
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
