/** A collection for which a picture is sent, and the picture's id in the syncs of this collection. */
export interface Purpose {
  collectionId: string
  syncItemId: string
}

/**
 * Why a picture is on a TV: for the syncs of some collections, or because it was sent on its own, for example by the
 * user or an automation. Without `collections`, it was only sent on its own.
 */
export interface Purposes {
  /** For each collection that was synced with this picture: the ids that the picture had in these syncs. */
  collections?: Readonly<Record<string, readonly string[]>>
  /** True if the picture was also sent on its own. It then stays on the TV when it is removed from `collections`. */
  isSentAlone?: boolean
  /**
   * When a send or a sync last skipped the picture, because the TV had it already. Missing if this never happened. A
   * resumed sync keeps the picture if the user confirmed the deletion of old pieces before this time.
   */
  wantedAt?: string
}

/**
 * Adds a new purpose to a picture's earlier ones. `purpose` is null if the picture is now sent on its own. `earlier` is
 * null if the TV doesn't have the picture yet.
 */
export function addPurpose(purpose: Purpose | null, earlier: Purposes | null): Purposes {
  const { collections } = earlier ?? {}
  if (!purpose) return collections ? { collections, isSentAlone: true } : {}
  const { collectionId, syncItemId } = purpose
  const ids = new Set(collections?.[collectionId]).add(syncItemId)
  return {
    collections: { ...collections, [collectionId]: [...ids] },
    ...(earlier && wasSentOnItsOwn(earlier) && { isSentAlone: true }),
  }
}

export const wasSentOnItsOwn = (purposes: Purposes): boolean => purposes.isSentAlone || !purposes.collections

export function withoutCollection<T extends Purposes>(purposes: T, collectionId: string): T {
  const { [collectionId]: removed, ...collections } = purposes.collections ?? {}
  // If no collection is left, the empty `collections` stays, because a picture without it counts as sent on its own.
  return removed ? { ...purposes, collections } : purposes
}

export function withCollectionIdChanged<T extends Purposes>(purposes: T, from: string, to: string): T {
  const { [from]: moved, ...others } = purposes.collections ?? {}
  return moved ? { ...purposes, collections: { ...others, [to]: moved } } : purposes
}

/** The ids that a sent file had in the syncs of this collection. Empty if none of them needed the file. */
export const syncItemIdsIn = ({ collections }: Purposes, collectionId: string): readonly string[] =>
  (collections && Object.hasOwn(collections, collectionId) && collections[collectionId]) || []
