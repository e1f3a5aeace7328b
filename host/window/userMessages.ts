import type { AtomicStorageService } from '../storage/atomicStorageService'
import type { Pushes } from './pushes'

const KEY = 'unreadUserMessages'

/**
 * Messages for the user about what the host has noticed. Each one waits here until the user looks at the window, even
 * if Orvella is restarted before that. The window then shows it once.
 */
export class UserMessages {
  /** Undefined until the first use. Kept in memory too, because nothing can be stored while the disk is full. */
  private unread: Set<string> | undefined

  constructor(
    private readonly storage: Pick<AtomicStorageService, 'view' | 'atomicWrite'>,
    private readonly pushes: Pick<Pushes, 'toMainOrOnboardingWindow'>,
  ) {}

  /**
   * Call this only when something has happened, not each time a check finds the same state again. If the same message
   * is still unread, it is shown only once.
   */
  tell(text: string): void {
    this.readUnread().add(text)
    this.storeUnread()
    this.pushes.toMainOrOnboardingWindow('window.onUserMessage')
  }

  /** Returns the waiting messages and forgets them. */
  takeUnread(): string[] {
    const texts = [...this.readUnread()]
    if (texts.length === 0) return texts
    this.unread = new Set()
    this.storeUnread()
    return texts
  }

  private readUnread(): Set<string> {
    return (this.unread ??= new Set(this.storage.view<string[]>(KEY, Array.isArray)))
  }

  private storeUnread(): void {
    void this.storage.atomicWrite(KEY, [...this.readUnread()])
  }
}
