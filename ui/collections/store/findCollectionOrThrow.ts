import type { UserCollection } from '../userCollection'

/** Returns the collection with this id. Throws an error if the store has no such collection. */
export function findCollectionOrThrow(collections: UserCollection[], id: string): UserCollection {
  const collection = collections.find((one) => one.id === id)
  if (!collection) throw new Error('Collection not found')
  return collection
}
