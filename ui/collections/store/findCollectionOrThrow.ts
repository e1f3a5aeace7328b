import type { UserCollection } from '../userCollection'

export function findCollectionOrThrow(collections: UserCollection[], id: string): UserCollection {
  const collection = collections.find((one) => one.id === id)
  if (!collection) throw new Error('Collection not found')
  return collection
}
