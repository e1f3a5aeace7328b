import type { Artwork } from '../../shared/artwork'
import type { CollectionState } from '../../shared/bridge/library'
import { AccountRowMatcher } from '../../shared/accountRowMatcher'
import { defaultCollection, localArtifactToDisplayImage } from './libraryRecords'
import { accountRowsOf, type UserCollection } from './userCollection'

/** Returns the collection with the files and metadata of this computer's library. */
export function mergeCollectionDesktopState(
  collection: UserCollection,
  desktop?: Partial<CollectionState> | null,
): UserCollection {
  const accountRows = accountRowsOf(collection)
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
 * Sorts a collection's files. Files without a row on the account come first, the newest at the top. The others follow
 * in the order of their rows.
 */
export function filesInDisplayOrder(files: readonly Artwork[], rows: readonly Artwork[]): Artwork[] {
  const accountRows = new AccountRowMatcher(rows)
  const places = new Map(files.map((file) => [file, accountRows.findBest(file)?.index ?? -1]))
  const placeOf = (file: Artwork) => places.get(file)!
  const ownFirst = files.filter((file) => placeOf(file) < 0).sort(newestFirst)
  const others = files.filter((file) => placeOf(file) >= 0)
  return [...ownFirst, ...others.sort((left, right) => placeOf(left) - placeOf(right))]
}

const newestFirst = (left: Artwork, right: Artwork) =>
  timeOf(right) - timeOf(left) || (right.order ?? 0) - (left.order ?? 0)

const timeOf = ({ createdAt }: Artwork) => new Date(createdAt ?? 0).getTime() || 0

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
