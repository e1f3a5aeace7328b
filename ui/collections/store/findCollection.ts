import type { UserCollection } from '../userCollection'

/** Returns the collection with this id. Throws if there is none. */
export function findCollection(collections: UserCollection[], id: string): UserCollection {
  const collection = collections.find((one) => one.id === id)
  if (!collection) throw new Error('Collection not found')
  return collection
}
