import type { FeaturedCollection } from '../../collections/featuredCollections'

export const curatedIdOf = ({ collection_id, slug, id }: FeaturedCollection): string =>
  String(collection_id ?? slug ?? id)
