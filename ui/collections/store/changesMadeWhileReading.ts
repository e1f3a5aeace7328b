import type { UserCollection } from '../userCollection'

interface Identified {
  id?: string | number | null
}

/**
 * Returns the list `read`, together with the changes that the user made while it was being read: items that were added
 * or removed between `before` and `now`.
 */
export function withChangesMadeWhileReading<Item extends Identified>(
  before: readonly Item[],
  now: readonly Item[],
  read: Item[],
): Item[] {
  if (before === now) return read
  const idsOf = (items: readonly Item[]) => new Set(items.map(({ id }) => id))
  const [had, has, found] = [idsOf(before), idsOf(now), idsOf(read)]
  const added = now.filter(({ id }) => !had.has(id) && !found.has(id))
  return [...added, ...read.filter(({ id }) => has.has(id) || !had.has(id))]
}

/**
 * Returns the collections `read`, together with the changes that the user made while they were being read: collections
 * and pictures that were added or removed, and changed fields such as the name.
 */
export function withCollectionChangesMadeWhileReading(
  before: readonly UserCollection[],
  now: readonly UserCollection[],
  read: readonly UserCollection[],
): UserCollection[] {
  const byId = (list: readonly UserCollection[]) => new Map(list.map((one) => [one.id, one]))
  const [had, has] = [byId(before), byId(now)]
  const updated = read.map((collection) => {
    const [then, present] = [had.get(collection.id), has.get(collection.id)]
    if (!present || then === present) return collection
    const remoteImages = withChangesMadeWhileReading(
      then?.remoteImages ?? [],
      present.remoteImages,
      collection.remoteImages.filter(({ id }) => !present.deletedRowIds?.includes(id)),
    )
    return { ...collection, ...changedFields(then, present), remoteImages }
  })
  return withChangesMadeWhileReading(before, now, updated)
}

function changedFields(then: UserCollection | undefined, now: UserCollection): Partial<UserCollection> {
  if (!then) return {}
  const fields = Object.entries(now) as [keyof UserCollection, unknown][]
  return Object.fromEntries(fields.filter(([name, value]) => value !== then[name]))
}
