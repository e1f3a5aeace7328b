import { isMissingFromAccount, missingFromAccountMessage } from '../collections/records/missingFromAccount'
import { isNotFullyLoaded, notFullyLoadedMessage } from '../collections/records/notFullyLoaded'
import type { UserCollection } from '../collections/userCollection'

// Errors and notes for AI apps about collections that are incomplete or missing from the account.

/**
 * Throws if the account lacks the collection, for example because another device has deleted it there. Doesn't throw if
 * the collection is meant to be only on this computer. `action` completes the sentence "you can't …".
 */
export function assertNotMissingFromAccount(collection: UserCollection, action: string): void {
  if (isMissingFromAccount(collection)) throw new Error(missingFromAccountMessage(collection, action))
}

export function assertFullyLoaded(collection: UserCollection): void {
  if (isNotFullyLoaded(collection)) throw new Error(notFullyLoadedMessage)
}

/** Tells the AI app if a collection may hold more artworks than the answer says. */
export const incompleteFieldIfNotLoaded = (collection: UserCollection) =>
  isNotFullyLoaded(collection) && {
    incomplete: "Couldn't load all of its artworks, so it may hold more. Try again in a moment.",
  }
