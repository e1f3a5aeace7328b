import type { Artwork } from '../../shared/artwork'

/**
 * Returns the artwork with the author's record that saved pictures need. In charts and on artists' pages, the server
 * sends only the author's name. An artwork that has an author's record already is returned unchanged.
 */
export const fillMissingAuthorFromUsername = (item: Artwork): Artwork =>
  item.user || !item.username ? item : { ...item, user: { name: item.username } }
