import type { Artwork } from '../../shared/artwork'

/**
 * Adds the author's record that saved pictures need. In charts and on artists' pages, the server sends only the
 * author's name.
 */
export const artworkWithUsernameAsAuthor = (item: Artwork): Artwork =>
  item.user || !item.username ? item : { ...item, user: { name: item.username } }
