import { hostBridge } from '../../bridge'
import { forThisSignIn } from '../../window/account/forThisSignIn'
import { jsonStorage } from '../../window/jsonStorage'
import type { AccountCollection } from '../accountCollection'
import type { UserCollection } from '../userCollection'
import { userCollectionsApi } from '../userCollectionsApi'

const key = 'orvella.accountPlaces'

/** By the collection of this computer that waits for a place: what the account listed before the first attempt. */
type Attempts = Record<string, { userId: string; listed: string[] }>

const read = () => jsonStorage.get<Attempts>(key, {})

/**
 * A new collection on the account for one of this computer's. The account may have made it already in an attempt whose
 * answer was lost: then it is one that wasn't there before, has the same name, and nothing in it anywhere.
 */
export async function takeAccountPlace(
  { id, name, emoji, description, color }: UserCollection,
  userId: string,
): Promise<{ place: AccountCollection; isNew: boolean }> {
  const still = forThisSignIn()
  const list = await still(userCollectionsApi.getUserCollections())
  const attempts = read()
  // Of several that wait, each must see what the others' attempts may have made.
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

/** Its files are there: nothing of this collection is on its way any more. */
export function accountPlaceTaken(id: string): void {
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
