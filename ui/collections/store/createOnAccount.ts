import { hostBridge } from '../../bridge'
import { forThisSignIn } from '../../window/account/forThisSignIn'
import { jsonStorage } from '../../window/jsonStorage'
import type { AccountCollection } from '../accountCollection'
import type { UserCollection } from '../userCollection'
import { userCollectionsApi } from '../userCollectionsApi'

const key = 'orvella.accountPlaces'

/**
 * The attempts to create local collections on the account, by the id of the local collection. `listed` has the ids of
 * the collections that the account had before the first attempt.
 */
type Attempts = Record<string, { userId: string; listed: string[] }>

const read = () => jsonStorage.get<Attempts>(key, {})

/**
 * Creates a collection of this computer on the account too. If the answer to an earlier attempt was lost, the account
 * may already have the new collection. So an empty collection with the same name, which didn't exist before the first
 * attempt, is used instead of creating another one.
 */
export async function createOnAccount(
  { id, name, emoji, description, color }: UserCollection,
  userId: string,
): Promise<{ place: AccountCollection; isNew: boolean }> {
  const still = forThisSignIn()
  const list = await still(userCollectionsApi.getUserCollections())
  const attempts = read()
  // All collections that must still be created use the list from before the first attempt, because any attempt since
  // then may have succeeded.
  const earlier = Object.values(attempts).find((attempt) => attempt.userId === userId)
  if (earlier) {
    const unknown = list.filter((place) => place.name === name && !earlier.listed.includes(place.id))
    const place = await still(firstUnused(unknown))
    if (place) return { place, isNew: false }
  }
  const listed = earlier?.listed ?? list.map((place) => place.id)
  jsonStorage.set(key, { ...attempts, [id]: { userId, listed } })
  return {
    place: await still(userCollectionsApi.createCollection(name, emoji, description, color)),
    isNew: true,
  }
}

/** Forgets the attempts to create a collection. Call this when its files have moved to the account's collection. */
export function forgetCreationAttempt(id: string): void {
  const { [id]: _, ...others } = read()
  jsonStorage.set(key, others)
}

async function firstUnused(places: AccountCollection[]): Promise<AccountCollection | null> {
  if (places.length === 0) return null
  const inLibrary = new Set((await hostBridge.collections.getSummaries()).map(({ id }) => id))
  for (const place of places.filter(({ id }) => !inLibrary.has(id))) {
    const { rows, isComplete } = await userCollectionsApi.getCollectionImages(place.id)
    if (isComplete && rows.length === 0) return place
  }
  return null
}
