import { sessionStore } from './account/sessionStore'
import { jsonStorage } from './jsonStorage'

interface Unread {
  /** The id of the signed-in user. Undefined if nobody was signed in. */
  user: unknown
  texts: string[]
}

const KEY = 'unreadMessages'
const currentUser = () => sessionStore.getUser()?.id

function read(): string[] {
  const stored = jsonStorage.get<Unread | null>(KEY, null)
  return stored && stored.user === currentUser() ? stored.texts : []
}

function write(texts: string[]): void {
  if (texts.length === 0) jsonStorage.delete(KEY)
  else jsonStorage.set(KEY, { user: currentUser(), texts } satisfies Unread)
}

const allExcept = (text: string) => read().filter((other) => other !== text)

/**
 * Error messages that have appeared while the user wasn't looking at the window. They are stored because the page may
 * end before the user returns. The next page then shows them.
 */
export const unreadMessages = {
  read,
  add: (text: string) => write([...allExcept(text), text]),
  delete: (text: string) => write(allExcept(text)),
}
