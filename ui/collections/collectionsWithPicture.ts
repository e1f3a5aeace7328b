import type { Artwork, Original } from '../../shared/artwork'
import { areFromDifferentCatalogues } from '../../shared/artwork/sameOriginal'
import { defaultCollection } from './records/libraryRecords'
import { filterPickableCollections } from './pickableCollections'
import type { UserCollection } from './userCollection'

/** A collection's name and emoji, shown on the pictures that the collection contains. */
export interface CollectionBadge {
  id: string
  name: string
  emoji: string
}

interface Contents {
  badge: CollectionBadge
  /** The source and id of each picture, such as "wikimedia:12". */
  keys: ReadonlySet<string>
  /**
   * For each picture id, the sources of the pictures with this id. Needed to find pictures whose source is missing or
   * spelled differently.
   */
  sources: ReadonlyMap<string, readonly (string | null)[]>
}

/** Which collections have which catalogue pictures. */
export type CollectionContents = readonly Contents[]

/** Caches the contents of each collection. A collection that changes gets a new object, so the cache is never stale. */
const known = new WeakMap<UserCollection, Contents>()

export const buildCollectionMembershipIndex = (collections: readonly UserCollection[]): CollectionContents =>
  collections.flatMap((collection) => {
    if (!collection.id) return []
    const contents = known.get(collection) ?? contentsOf(collection)
    known.set(collection, contents)
    return [contents]
  })

let latest: { collections: readonly UserCollection[]; index: CollectionContents } | null = null

/**
 * Returns which pictures are in the collections that `filterPickableCollections` returns. The last result is cached,
 * because many grids and dialogs need it.
 */
export function buildPickableMembershipIndex(collections: readonly UserCollection[]): CollectionContents {
  if (latest?.collections !== collections) {
    latest = { collections, index: buildCollectionMembershipIndex(filterPickableCollections(collections)) }
  }
  return latest.index
}

function contentsOf(collection: UserCollection): Contents {
  const { id, name, emoji, localArtifacts } = collection
  const keys = new Set<string>()
  const sources = new Map<string, (string | null)[]>()
  for (const { original } of [...collection.remoteImages, ...(localArtifacts ?? [])]) {
    if (!original) continue
    keys.add(keyOf(original))
    sources.set(original.id, [...(sources.get(original.id) ?? []), original.source])
  }
  return { badge: { id, name, emoji: emoji || defaultCollection.emoji }, keys, sources }
}

const keyOf = ({ source, id }: Original) => `${source}:${id}`

type MembershipTest = (contents: Pick<Contents, 'keys' | 'sources'>) => boolean

/** The tests that show whether a collection has the picture, the most reliable first. */
const membershipTestsFor = ({ original }: Artwork): MembershipTest[] =>
  original
    ? [
        ({ keys }) => keys.has(keyOf(original)),
        ({ sources }) =>
          sources.get(original.id)?.some((source) => !areFromDifferentCatalogues({ source }, original)) ??
          false,
      ]
    : []

/**
 * Returns the badges (id, name and emoji) of the collections that contain this picture, with any crop or mat. Doesn't
 * find the user's own photos, because they have no `original`.
 */
export function lookupCollectionBadges(index: CollectionContents, image: Artwork): CollectionBadge[] {
  for (const isIn of membershipTestsFor(image)) {
    const found = index.filter(isIn)
    if (found.length > 0) return found.map(({ badge }) => badge)
  }
  return []
}

interface Holdings extends Pick<Contents, 'keys' | 'sources'> {
  /** Caches for each picture whether it is in a collection, because lists show the same pictures again and again. */
  answers: WeakMap<Artwork, boolean>
}

const holdings = new WeakMap<CollectionContents, Holdings>()

/**
 * Whether any collection contains this picture, with any crop or mat. Fast enough for a thousand pictures and a hundred
 * collections.
 */
export function isInAnyCollection(index: CollectionContents, image: Artwork): boolean {
  let all = holdings.get(index)
  if (!all) {
    const keys = new Set(index.flatMap((contents) => [...contents.keys]))
    const sources = new Map<string, (string | null)[]>()
    for (const [id, known] of index.flatMap((contents) => [...contents.sources]))
      sources.set(id, [...(sources.get(id) ?? []), ...known])
    all = { keys, sources, answers: new WeakMap() }
    holdings.set(index, all)
  }
  const { answers } = all
  const known = answers.get(image)
  if (known !== undefined) return known
  const answer = membershipTestsFor(image).some((isIn) => isIn(all))
  answers.set(image, answer)
  return answer
}
