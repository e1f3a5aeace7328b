import type { Artwork } from '../../shared/artwork'

/** Charts and artists' pages only send the author's name. This adds the record that saved pictures need for it. */
export const withAuthor = (item: Artwork): Artwork =>
  item.user || !item.username ? item : { ...item, user: { name: item.username } }
