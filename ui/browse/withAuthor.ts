import type { Artwork } from '../../shared/artwork'

/** Charts and artists' pages only name an author; what is saved from there tells who made it. */
export const withAuthor = (item: Artwork): Artwork =>
  item.user || !item.username ? item : { ...item, user: { name: item.username } }
