import type { TvKey } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'
import type { AppSettingsService } from '../storage/appSettingsService'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import type { Pushes } from './pushes'

/**
 * The text of a message about a TV has `{tv}` in place of the TV's name, because the TV may be renamed before the user
 * reads the message.
 */
type UserMessage = { aboutTv: TvKey; text: `${string}{tv}${string}` } | { aboutTv: false; text: string }

interface Context {
  storage: AtomicStorageService
  settings: AppSettingsService
  pushes: Pushes
}

const KEY = 'unreadUserMessages'

/**
 * Messages for the user about what the host has noticed. Each one waits here until the user looks at the window, even
 * if Orvella restarts before that. The window then shows it once.
 */
export class UserMessages {
  /** Undefined until the first use. The messages are also kept in memory, because a full disk stores nothing. */
  private unread: readonly UserMessage[] | undefined

  constructor(private readonly context: Context) {}

  /**
   * Call this only when something has happened, not each time a check finds the same state again. Equal messages are
   * shown once only while the first one is unread.
   */
  tell(message: UserMessage): void {
    const { aboutTv, text } = message
    const others = this.readUnread().filter((other) => other.aboutTv !== aboutTv || other.text !== text)
    this.saveUnread([...others, message])
    this.context.pushes.toMainOrOnboardingWindow('window.onUserMessage')
  }

  /** Returns the texts of the waiting messages and forgets them. Leaves out messages about removed TVs. */
  takeTexts(): string[] {
    const unread = this.readUnread()
    if (unread.length > 0) this.saveUnread([])
    const { selectedTVs } = this.context.settings.current().tv
    return unread.flatMap(({ aboutTv, text }) => {
      if (aboutTv === false) return text
      const tv = selectedTVs.find(({ deviceKey }) => deviceKey === aboutTv)
      return tv ? text.replaceAll('{tv}', () => tvNameOf(tv)) : []
    })
  }

  async changeTvKey(from: TvKey, to: TvKey): Promise<void> {
    this.saveUnread(
      this.readUnread().map((message) => (message.aboutTv === from ? { ...message, aboutTv: to } : message)),
    )
  }

  private readUnread(): readonly UserMessage[] {
    return (this.unread ??= (this.context.storage.view(KEY, Array.isArray) ?? []) as readonly UserMessage[])
  }

  private saveUnread(messages: readonly UserMessage[]): void {
    this.unread = messages
    void this.context.storage.atomicWrite(KEY, messages)
  }
}
