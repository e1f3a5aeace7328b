import { hostBridge } from '../../bridge'
import { createSignOutGuard } from '../../window/account/signOutGuard'
import { sessionStore } from '../../window/account/sessionStore'
import type { AccountCollection } from '../accountCollection'
import type { UserCollection } from '../userCollection'
import { userCollectionsApi } from '../userCollectionsApi'

/**
 * Creates a collection of this computer on the account too. If the answer to an earlier attempt was lost, the account
 * may already have the new collection. So an empty collection with the same name, which didn't exist before the first
 * attempt, is used instead of creating another one.
 */
export async function createOnAccount(
  { id, name, emoji, description, color }: UserCollection,
  userId: string,
  restoreMissing: boolean,
): Promise<{ place: AccountCollection; isNew: boolean }> {
  const still = createSignOutGuard()
  const list = await still(userCollectionsApi.getUserCollections())
  const attempts = await still(hostBridge.collections.getCreationAttempts())
  // All collections that must still be created use the list from before the first attempt, because any attempt since
  // then may have succeeded.
  const earlier = Object.values(attempts).find((attempt) => attempt.userId === userId)
  const listed = earlier?.listed ?? list.map((place) => place.id)
  const findMade = (places: AccountCollection[]) =>
    still(firstUnused(places.filter((place) => place.name === name && !listed.includes(place.id))))
  const made = earlier && (await findMade(list))
  if (made) return { place: made, isNew: false }
  const attempt = { userId, listed, restoreMissing }
  await still(hostBridge.collections.keepCreationAttempt(id, attempt))
  try {
    const place = await still(userCollectionsApi.createCollection(name, emoji, description, color))
    return { place, isNew: true }
  } catch (error) {
    const place = await findMade(await still(userCollectionsApi.getUserCollections().catch(() => [])))
    if (!place) throw error
    return { place, isNew: true }
  }
}

/** The collections that the window knew before an attempt to create one failed, by the user and the new name. */
const failedAttempts = new Map<string, readonly string[]>()

/**
 * Creates a new collection on the account. If the answer to this attempt or an earlier one was lost, the account may
 * already have it, so it isn't created again. `known` are the ids of the window's collections.
 */
export async function createOnce(
  { name, emoji, description, color }: Pick<UserCollection, 'name' | 'emoji' | 'description' | 'color'>,
  known: readonly string[],
): Promise<AccountCollection> {
  const still = createSignOutGuard()
  const { signIn } = sessionStore
  const attempt = `${sessionStore.getUser()?.id} ${name}`
  const earlier = failedAttempts.get(attempt)
  const before = earlier ?? known
  const findMade = async () => {
    const places = await still(userCollectionsApi.getUserCollections())
    return still(firstUnused(places.filter((place) => place.name === name && !before.includes(place.id))))
  }
  try {
    const made = earlier && (await findMade())
    const place = made ?? (await userCollectionsApi.createCollection(name, emoji, description, color))
    failedAttempts.delete(attempt)
    return place
  } catch (error) {
    failedAttempts.set(attempt, before)
    const place = signIn.aborted ? null : await findMade().catch(() => null)
    if (!place) throw error
    failedAttempts.delete(attempt)
    return place
  }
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
