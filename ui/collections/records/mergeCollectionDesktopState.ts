import type { CollectionState } from '../../../shared/bridge/library'
import { filesInDisplayOrder } from './filesInDisplayOrder'
import { defaultCollection, localArtifactToDisplayImage } from './libraryRecords'
import type { UserCollection } from '../userCollection'

/**
 * Returns the collection with the files and metadata of this computer's library. They replace those that the collection
 * had, so without `desktop`, it has no files.
 */
export function mergeCollectionDesktopState(
  collection: UserCollection,
  desktop?: Partial<CollectionState> | null,
): UserCollection {
  const accountRows = collection.remoteImages
  const isAccounts = Boolean(collection.userId && !desktop?.isSystemCollection && !desktop?.isLocalOnly)
  const field = (name: 'name' | 'emoji' | 'description' | 'color', otherwise: string) =>
    pickCollectionField(desktop?.[name], collection[name], otherwise, isAccounts) || otherwise
  return {
    ...collection,
    name: field('name', defaultCollection.name),
    emoji: field('emoji', defaultCollection.emoji),
    description: field('description', ''),
    color: field('color', defaultCollection.color),
    remoteImages: accountRows,
    localArtifacts: filesInDisplayOrder(
      (desktop?.localArtifacts ?? []).map(localArtifactToDisplayImage),
      accountRows,
    ),
    missingFiles: desktop?.missingFiles ?? [],
    isLibraryAway: desktop?.isLibraryAway ?? false,
    type: desktop?.type || collection.type || 'remote',
    conversionStatus: desktop?.conversionStatus || collection.conversionStatus || 'idle',
    lastConversionError: desktop?.lastError ?? null,
    lastConvertedAt: desktop?.lastConvertedAt ?? null,
    shareDisabled: Boolean(desktop?.shareDisabled),
    isSystemCollection: desktop?.isSystemCollection ?? collection.isSystemCollection ?? false,
    isProtected: desktop?.isProtected ?? collection.isProtected ?? false,
    isLocalOnly: desktop?.isLocalOnly ?? collection.isLocalOnly ?? false,
  }
}

/**
 * Chooses which value to show for a field of a collection. The library's value is used if it has one, otherwise the
 * account's value. With `accountReplacesDefault`, the account's value also replaces an empty or default value of the
 * library.
 *
 * @internal
 */
export function pickCollectionField<T>(
  libraryValue: T | null | undefined,
  accountValue: T | null | undefined,
  defaultLibraryValue: T | null = null,
  accountReplacesDefault = false,
): T | null | undefined {
  const hasAccountValue = accountValue != null && accountValue !== ''
  const isDefault = libraryValue == null || libraryValue === '' || libraryValue === defaultLibraryValue
  if (accountReplacesDefault && hasAccountValue && isDefault) return accountValue
  return libraryValue ?? accountValue
}
