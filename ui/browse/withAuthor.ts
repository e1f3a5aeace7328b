import type { Artwork } from '../../shared/artwork'

/**
 * In charts and on artists' pages, the server sends only the author's name. This adds the author record that saved
 * pictures need.
 */
export const withAuthor = (item: Artwork): Artwork =>
  item.user || !item.username ? item : { ...item, user: { name: item.username } }
