import type { Artwork } from '../../../shared/artwork'
import { lookupCollectionBadges, buildPickableMembershipIndex } from '../collectionsWithPicture'
import type { UserCollection } from '../userCollection'

/** The ids of the collections that contain at least one of these pictures. Doesn't find the user's own photos. */
export function idsOfPickableCollectionsWithAny(
  pictures: readonly Artwork[],
  collections: readonly UserCollection[],
): Set<string> {
  const index = buildPickableMembershipIndex(collections)
  return new Set(pictures.flatMap((item) => lookupCollectionBadges(index, item).map(({ id }) => id)))
}
