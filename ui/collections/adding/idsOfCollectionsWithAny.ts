import type { Artwork } from '../../../shared/artwork'
import { lookupCollectionBadges, membershipInPickableCollections } from '../membership'
import type { UserCollection } from '../userCollection'

/** The ids of the collections that contain at least one of these pictures. */
export function idsOfCollectionsWithAny(
  items: readonly Artwork[],
  collections: readonly UserCollection[],
): Set<string> {
  const index = membershipInPickableCollections(collections)
  const holding = new Set(items.flatMap((item) => lookupCollectionBadges(index, item).map(({ id }) => id)))
  // Files of the library that come from no catalogue are only found by the ids of their rows on the account.
  const ids = new Set(items.map((item) => item.id || item.image_id))
  for (const { id, images, remoteImages } of collections) {
    const rows = images === remoteImages ? [images] : [images, remoteImages]
    if (rows.some((list) => list?.some((image) => ids.has(image.id)))) holding.add(id)
  }
  return holding
}
