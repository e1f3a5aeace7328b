import type { UserCollection } from './userCollection'

type Id = string | number | null | undefined

export const isMissingFromAccount = (
  collection: Pick<UserCollection, 'missingFromAccount'> | null | undefined,
) => Boolean(collection?.missingFromAccount)

/**
 * Why the account lacks a collection that this computer has: its owner deleted it elsewhere, or nobody here can
 * tell. Null for one that the account has, or never should have.
 */
export function missingFromAccountKind(collection: Partial<UserCollection>, userId: Id) {
  if (!collection.serverRowMissing || collection.isLocalOnly || collection.isSystemCollection) return null
  return collection.userId && userId && String(collection.userId) === String(userId) ? 'deleted' : 'unknown'
}

/** Only when no file in it exists on this computer alone. */
export function canDropDeletedCollection(collection: Partial<UserCollection>, userId: Id): boolean {
  return (
    missingFromAccountKind(collection, userId) === 'deleted' &&
    Array.isArray(collection.localArtifacts) &&
    collection.localArtifacts.every(({ sourceKind }) => sourceKind === 'remote')
  )
}

export function missingFromAccountLabel(collection: Pick<UserCollection, 'missingFromAccount'>): string {
  return collection.missingFromAccount === 'deleted' ? 'Deleted from your account' : 'Not in your account'
}

/** The action completes "you can't …". */
export function missingFromAccountMessage(
  collection: Partial<Pick<UserCollection, 'name' | 'missingFromAccount'>>,
  action = 'add art to it',
): string {
  const subject = collection.name ? `"${collection.name}"` : 'This collection'
  const state =
    collection.missingFromAccount === 'deleted'
      ? "was deleted from your Orvella account, probably on another device. It's still saved on this Mac"
      : "is saved on this Mac but isn't in your Orvella account"
  return `${subject} ${state}, so you can't ${action}. Put it back in your account, or remove it from this Mac.`
}
