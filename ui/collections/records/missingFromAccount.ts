import type { UserCollection } from '../userCollection'
import { systemWords } from '../../../shared/systemWords'

type Id = string | number | null | undefined

export const isMissingFromAccount = (
  collection: Pick<UserCollection, 'missingFromAccount'> | null | undefined,
) => Boolean(collection?.missingFromAccount)

/**
 * Says why the account lacks a collection that this computer has: the user has deleted it on another device, or the
 * reason is unknown. Null if the account has the collection or isn't supposed to have it.
 */
export function missingFromAccountKind(
  collection: Partial<UserCollection>,
  userId: Id,
): 'deleted' | 'unknown' | null {
  if (!collection.serverRowMissing || collection.isLocalOnly || collection.isSystemCollection) return null
  return collection.userId && userId && String(collection.userId) === String(userId) ? 'deleted' : 'unknown'
}

/**
 * Whether a collection can be deleted from this computer because the user has deleted it on another device. All of its
 * files must come from catalogues, so that no photo of the user is lost.
 */
export function canDropDeletedCollection(collection: Partial<UserCollection>, userId: Id): boolean {
  return (
    missingFromAccountKind(collection, userId) === 'deleted' &&
    Array.isArray(collection.localArtifacts) &&
    collection.localArtifacts.every(({ sourceKind }) => sourceKind === 'remote')
  )
}

/** A short text for a collection for which `isMissingFromAccount` is true. */
export function missingFromAccountLabel(
  missingCollection: Pick<UserCollection, 'missingFromAccount'>,
): string {
  return missingCollection.missingFromAccount === 'deleted'
    ? 'Deleted from your account'
    : 'Not in your account'
}

/**
 * Explains why an action isn't possible with a collection that the account lacks. `action` completes the sentence "you
 * can't …".
 */
export function missingFromAccountMessage(
  missingCollection: Partial<Pick<UserCollection, 'name' | 'missingFromAccount'>>,
  action = 'add art to it',
): string {
  const { computer } = systemWords
  const subject = missingCollection.name ? `"${missingCollection.name}"` : 'This collection'
  const state =
    missingCollection.missingFromAccount === 'deleted'
      ? `was deleted from your Orvella account, probably on another device. It's still saved on this ${computer}`
      : `is saved on this ${computer} but isn't in your Orvella account`
  return `${subject} ${state}, so you can't ${action}. Put it back in your account, or remove it from this ${computer}.`
}
