import type { Pushes } from './pushes'

/**
 * Messages for the user about what the host has noticed. Each one waits here until the user looks at the window, which
 * then shows it once.
 */
export class UserMessages {
  private readonly unread = new Set<string>()

  constructor(private readonly pushes: Pick<Pushes, 'toMainOrOnboardingWindow'>) {}

  /** If the same message is still unread, it is shown only once. */
  tell(text: string): void {
    this.unread.add(text)
    this.pushes.toMainOrOnboardingWindow('window.onUserMessage')
  }

  /** Returns the waiting messages and forgets them. */
  takeUnread(): string[] {
    const texts = [...this.unread]
    this.unread.clear()
    return texts
  }
}
