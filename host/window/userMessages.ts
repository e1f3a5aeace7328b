import { formatDateTimeLabel } from '../../shared/automations/automationTiming'
import type { DesktopPage } from '../../platform/desktop'
import { isObject } from '../../shared/jsonObject'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import type { Pushes } from './pushes'

const KEY = 'unreadUserMessages'

/**
 * Messages for the user about what the host has noticed. Each one waits here until the user looks at the window, even
 * if Orvella is restarted before that. The window then shows it once.
 */
export class UserMessages {
  /**
   * The unread messages, and when each was told. Undefined until they are read from the store. They are also kept in
   * memory, because nothing can be stored while the disk is full.
   */
  private unread: Map<string, string> | undefined
  /** Messages about work that pages haven't finished yet, and when it began. */
  private readonly unfinished = new Map<string, { page: Pick<DesktopPage, 'destroyed'>; began: string }>()

  constructor(
    private readonly storage: Pick<AtomicStorageService, 'view' | 'atomicWrite'>,
    private readonly pushes: Pick<Pushes, 'toMainOrOnboardingWindow'>,
  ) {}

  /**
   * Call this only when something has happened, not each time a check finds the same state again. If the same message
   * is still unread, it is shown only once.
   */
  tell(text: string): void {
    this.readUnread().set(text, new Date().toISOString())
    this.storeUnread()
    this.pushes.toMainOrOnboardingWindow('window.onUserMessage')
  }

  /**
   * Stores a message for the case that a page ends before its work does, for example because the browser crashes or the
   * computer is shut down. When the work has ended, call this again with `isUnfinished` false.
   */
  tellIfPageEnds(page: Pick<DesktopPage, 'destroyed'>, text: string, isUnfinished: boolean): void {
    if (isUnfinished) this.unfinished.set(text, { page, began: new Date().toISOString() })
    else this.unfinished.delete(text)
    this.storeUnread()
  }

  /**
   * Returns the waiting messages and forgets them. A message of an earlier day begins with its date, because it may be
   * outdated, for example if it says "today".
   */
  takeUnread(): string[] {
    for (const [text, { page, began }] of this.unfinished) {
      if (!page.destroyed) continue
      this.unfinished.delete(text)
      this.readUnread().set(text, began)
    }
    const unread = [...this.readUnread()]
    if (unread.length === 0) return []
    this.unread = new Map()
    this.storeUnread()
    const today = new Date().toDateString()
    return unread.map(([text, toldAt]) =>
      new Date(toldAt).toDateString() === today ? text : `${formatDateTimeLabel(toldAt)}: ${text}`,
    )
  }

  private readUnread(): Map<string, string> {
    return (this.unread ??= new Map(
      Object.entries(this.storage.view<Record<string, string>>(KEY, isObject) ?? {}),
    ))
  }

  private storeUnread(): void {
    const unfinished = [...this.unfinished].map(([text, { began }]) => [text, began] as const)
    void this.storage.atomicWrite(KEY, Object.fromEntries([...this.readUnread(), ...unfinished]))
  }
}
