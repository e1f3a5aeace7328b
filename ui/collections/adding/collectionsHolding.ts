import type { Artwork } from '../../../shared/artwork'
import { lookupCollectionBadges, membershipOf } from '../membership'
import type { UserCollection } from '../userCollection'

/** The ids of the collections that have at least one of these pictures. */
export function collectionsHolding(
  items: readonly Artwork[],
  collections: readonly UserCollection[],
): Set<string> {
  const index = membershipOf(collections)
  const holding = new Set(items.flatMap((item) => lookupCollectionBadges(index, item).map(({ id }) => id)))
  // Library files without a catalogue id are found by the ids of their rows.
  const ids = new Set(items.map((item) => item.id || item.image_id))
  for (const { id, images, remoteImages } of collections) {
    const rows = images === remoteImages ? [images] : [images, remoteImages]
    if (rows.some((list) => list?.some((image) => ids.has(image.id)))) holding.add(id)
  }
  return holding
}
