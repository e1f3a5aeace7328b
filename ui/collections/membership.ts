import type { Artwork } from '../../shared/artwork'
import { getRemoteImageIds, getRemoteImageSource } from '../../shared/tvArtworkTrackingUtils'
import { defaultCollection } from './libraryRecords'
import { filterPickableCollections } from './pickableCollections'
import { rowsOf, type UserCollection } from './userCollection'

/** A mark on a picture. It names a collection that contains the picture. */
export interface CollectionBadge {
  id: string
  name: string
  emoji: string
}

interface Contents {
  badge: CollectionBadge
  /** Source and id of each picture, such as "wikimedia:12". */
  keys: ReadonlySet<string>
  /** Only the ids. They find pictures whose source is missing or spelled differently. */
  ids: ReadonlySet<string>
}

/** Which collections have which catalogue pictures. */
export type CollectionMembershipIndex = readonly Contents[]

/**
 * Caches the contents of each collection's record. A changed collection always gets a new record, so the cache is never
 * stale.
 */
const known = new WeakMap<UserCollection, Contents>()

export const buildCollectionMembershipIndex = (
  collections: readonly UserCollection[],
): CollectionMembershipIndex =>
  collections.flatMap((collection) => {
    if (!collection.id) return []
    const contents = known.get(collection) ?? contentsOf(collection)
    known.set(collection, contents)
    return [contents]
  })

let latest: { collections: readonly UserCollection[]; index: CollectionMembershipIndex } | null = null

/** Returns the index of the user's collections. All grids and dialogs share it. */
export function membershipOf(collections: readonly UserCollection[]): CollectionMembershipIndex {
  if (latest?.collections !== collections) {
    latest = { collections, index: buildCollectionMembershipIndex(filterPickableCollections(collections)) }
  }
  return latest.index
}

const isFromCatalogue = ({ sourceKind, originalRemoteEntry, remoteImageId }: Artwork) =>
  sourceKind === 'remote' || Boolean(originalRemoteEntry || remoteImageId)

function contentsOf(collection: UserCollection): Contents {
  const { id, name, emoji, localArtifacts } = collection
  const keys = new Set<string>()
  const ids = new Set<string>()
  for (const entry of [...rowsOf(collection), ...(localArtifacts ?? []).filter(isFromCatalogue)]) {
    const entryIds = getRemoteImageIds(entry)
    const direct = directKeys(entry, entryIds)
    if (direct.length === 0) continue
    for (const key of direct) keys.add(key)
    for (const one of entryIds) ids.add(one)
  }
  return { badge: { id, name, emoji: emoji || defaultCollection.emoji }, keys, ids }
}

function directKeys(entry: Artwork, [first, second]: string[]): string[] {
  if (entry.remoteImageKey) return [entry.remoteImageKey]
  const source = getRemoteImageSource(entry)
  if (!source || !first) return []
  const named = first.startsWith('local-') ? [second] : [second, first]
  return named.flatMap((id) => (id ? [`${source}:${id}`] : []))
}

type Question = [where: 'keys' | 'ids', text: string]

/** What to look up for a picture, the most reliable first. */
function questionsAbout(image: Artwork): Question[] {
  const ids = getRemoteImageIds(image)
  const source = image.source || image.source_name || image.image_source || image.remoteImageSource
  return [
    ...(source ? ids.map((id): Question => ['keys', `${source}:${id}`]) : []),
    ...ids.map((id): Question => ['ids', id]),
  ]
}

export function lookupCollectionBadges(index: CollectionMembershipIndex, image: Artwork): CollectionBadge[] {
  for (const [where, text] of questionsAbout(image)) {
    const found = index.filter((contents) => contents[where].has(text))
    if (found.length > 0) return found.map(({ badge }) => badge)
  }
  return []
}

interface Holdings extends Pick<Contents, 'keys' | 'ids'> {
  /** Caches the answer for each picture, because lists show the same pictures again and again. */
  answers: WeakMap<Artwork, boolean>
}

const holdings = new WeakMap<CollectionMembershipIndex, Holdings>()

/** Whether any collection has the picture. Fast enough for a thousand pictures and a hundred collections. */
export function isInCollection(index: CollectionMembershipIndex, image: Artwork): boolean {
  let all = holdings.get(index)
  if (!all) {
    const joined = (where: Question[0]) => new Set(index.flatMap((contents) => [...contents[where]]))
    all = { keys: joined('keys'), ids: joined('ids'), answers: new WeakMap() }
    holdings.set(index, all)
  }
  const { answers } = all
  const known = answers.get(image)
  if (known !== undefined) return known
  const answer = questionsAbout(image).some(([where, text]) => all[where].has(text))
  answers.set(image, answer)
  return answer
}
