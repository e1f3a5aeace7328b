import { sessionStore } from './account/sessionStore'
import { jsonStorage } from './jsonStorage'

interface UnreadMessage {
  text: string
  isError: boolean
}

interface Stored {
  /** The id of the signed-in user. Undefined if nobody was signed in. */
  user: unknown
  messages: UnreadMessage[]
}

const KEY = 'missedMessages'
const currentUser = () => sessionStore.getUser()?.id

function read(): UnreadMessage[] {
  const stored = jsonStorage.get<Stored | null>(KEY, null)
  return stored && stored.user === currentUser() ? stored.messages : []
}

function write(messages: UnreadMessage[]): void {
  if (messages.length === 0) jsonStorage.delete(KEY)
  else jsonStorage.set(KEY, { user: currentUser(), messages } satisfies Stored)
}

const allExcept = (text: string) => read().filter((message) => message.text !== text)

/**
 * Messages that have appeared while the user wasn't looking at the window. They are stored because the page may end
 * before the user returns. The next page then shows them.
 */
export const unreadMessages = {
  read,
  add: (message: UnreadMessage) => write([...allExcept(message.text), message]),
  delete: (text: string) => write(allExcept(text)),
}
