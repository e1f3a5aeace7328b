import { hostBridge } from '../../bridge'
import { createSignOutGuard } from '../../window/account/signOutGuard'
import { sessionStore } from '../../window/account/sessionStore'
import type { AccountCollection } from '../records/accountCollection'
import type { UserCollection } from '../userCollection'
import { userCollectionsApi } from '../userCollectionsApi'

/**
 * Creates a collection on the account for a collection that only this computer has. If an earlier attempt has created
 * it, but the answer was lost, returns that collection with `isNew: false`. `isRestoringMissing` says whether the
 * collection has disappeared from the account. It is stored with the attempt, so that a later load repeats it in the
 * same way.
 */
export async function createLibraryCollectionOnAccount(
  { id, name, emoji, description, color }: UserCollection,
  userId: string,
  isRestoringMissing: boolean,
): Promise<{ created: AccountCollection; isNew: boolean }> {
  const unlessSignedOut = createSignOutGuard()
  const list = await unlessSignedOut(userCollectionsApi.getUserCollections())
  const attempts = await unlessSignedOut(hostBridge.collections.getCreationAttempts())
  // `listed` has the ids of the collections that the account had before the first attempt, because each attempt since
  // then may have succeeded without an answer.
  const earlier = Object.values(attempts).find((attempt) => attempt.userId === userId)
  const listed = earlier?.listed ?? list.map((collection) => collection.id)
  const findAlreadyCreated = (collections: AccountCollection[]) =>
    unlessSignedOut(findCreatedSince(listed, name, collections))
  const made = earlier && (await findAlreadyCreated(list))
  if (made) return { created: made, isNew: false }
  const attempt = { userId, listed, restoreMissing: isRestoringMissing }
  await unlessSignedOut(hostBridge.collections.keepCreationAttempt(id, attempt))
  try {
    const created = await unlessSignedOut(
      userCollectionsApi.createCollection(name, emoji, description, color),
    )
    return { created, isNew: true }
  } catch (error) {
    const created = await findAlreadyCreated(
      await unlessSignedOut(userCollectionsApi.getUserCollections().catch(() => [])),
    )
    if (!created) throw error
    return { created, isNew: true }
  }
}

/**
 * The ids of the collections that existed before a failed attempt to create a collection. The key consists of the
 * user's id and the name of the new collection.
 */
const failedAttempts = new Map<string, readonly string[]>()

/**
 * Creates a new collection on the account, but only once: if the answer to this or an earlier attempt was lost, finds
 * the collection that the account has already created. `idsOnAccountBefore` are the ids of the collections that the
 * account had before this call.
 */
export async function createNewCollectionOnAccount(
  { name, emoji, description, color }: Pick<UserCollection, 'name' | 'emoji' | 'description' | 'color'>,
  idsOnAccountBefore: readonly string[],
): Promise<AccountCollection> {
  const unlessSignedOut = createSignOutGuard()
  const { sessionSignal } = sessionStore
  const attempt = `${sessionStore.getUser()?.id} ${name}`
  const earlier = failedAttempts.get(attempt)
  const before = earlier ?? idsOnAccountBefore
  const findAlreadyCreated = async () => {
    const collections = await unlessSignedOut(userCollectionsApi.getUserCollections())
    return unlessSignedOut(findCreatedSince(before, name, collections))
  }
  try {
    const made = earlier && (await findAlreadyCreated())
    const created = made ?? (await userCollectionsApi.createCollection(name, emoji, description, color))
    failedAttempts.delete(attempt)
    return created
  } catch (error) {
    failedAttempts.set(attempt, before)
    const created = sessionSignal.aborted ? null : await findAlreadyCreated().catch(() => null)
    if (!created) throw error
    failedAttempts.delete(attempt)
    return created
  }
}

/**
 * Finds the collection that the account has created for a request whose answer was lost. This collection has the given
 * name and no pictures, its id isn't in `idsOnAccountBefore`, and it isn't in the library yet.
 */
async function findCreatedSince(
  idsOnAccountBefore: readonly string[],
  name: string,
  collections: readonly AccountCollection[],
): Promise<AccountCollection | null> {
  const candidates = collections.filter((one) => one.name === name && !idsOnAccountBefore.includes(one.id))
  if (candidates.length === 0) return null
  const inLibrary = new Set((await hostBridge.collections.getSummaries()).map(({ id }) => id))
  for (const collection of candidates.filter(({ id }) => !inLibrary.has(id))) {
    const { rows, isComplete } = await userCollectionsApi.getCollectionImages(collection.id)
    if (isComplete && rows.length === 0) return collection
  }
  return null
}
