import type { CollectionMetadata, CollectionSummary } from '../../../shared/bridge/library'
import { missingFromAccountKind } from '../records/missingFromAccount'
import type { UserCollection } from '../userCollection'

type Id = string | null | undefined

/** Whether a collection of the library may be shown to this user. Without `userId`, the user is a guest. */
export function isCollectionVisibleTo(userId: Id, summary: CollectionSummary): boolean {
  if (summary.isSystemCollection || !summary.userId) return true
  return userId ? String(summary.userId) === String(userId) : summary.isLocalOnly
}

/**
 * Combines the account's collections with the library's data about them, and adds those that only the library has. The
 * caller must have left out the library's collections of other users (see `isCollectionVisibleTo`). `userId` only
 * serves to say why a collection is missing on the account.
 */
export function combineRecords(
  accountRecords: UserCollection[],
  visibleDesktopRecords: UserCollection[],
  userId: Id,
): UserCollection[] {
  const desktop = new Map(visibleDesktopRecords.map((record) => [record.id, record]))
  const combined = accountRecords.map((account): UserCollection => {
    const own = desktop.get(account.id)
    return {
      ...own,
      ...account,
      isSystemCollection: account.isSystemCollection || Boolean(own?.isSystemCollection),
      isProtected: account.isProtected || Boolean(own?.isProtected),
      isLocalOnly: account.isLocalOnly || Boolean(own?.isLocalOnly),
    }
  })
  const onAccount = new Set(accountRecords.map(({ id }) => id))
  const others = visibleDesktopRecords
    .filter(({ id }) => !onAccount.has(id))
    .map((record): UserCollection => {
      const missing = { ...record, serverRowMissing: true }
      return { ...missing, missingFromAccount: missingFromAccountKind(missing, userId) }
    })
  return [...combined, ...others]
}

const mirrored = ['name', 'emoji', 'description', 'color', 'userId'] as const

/**
 * Returns the account's metadata of a collection if the library has an outdated copy, which the caller must replace.
 * Otherwise returns null.
 */
export function accountMetadataIfLibraryDiffers(
  account: UserCollection,
  libraryCopy: CollectionMetadata & { isSystemCollection: boolean },
): CollectionMetadata | null {
  if (libraryCopy.isSystemCollection || !mirrored.some((field) => libraryCopy[field])) return null
  const isOutdated = mirrored.some((field) => (account[field] ?? '') !== (libraryCopy[field] ?? ''))
  return isOutdated ? Object.fromEntries(mirrored.map((field) => [field, account[field]])) : null
}
