/*
 * Draws a collection as a complete HTML page for a browser. Both routes first find the collection
 * with its owner, by share token or by id, and then use the same page; they differ only in the
 * lookup and in one word of the text.
 */
import { CustomResponse, type Routes } from '../routing'
import type { Collection, Person } from '../accountState'
import { findSharedCollectionOrThrow } from './collections'
import { findPublishedCollectionOrThrow } from './community'
import { escapeHtml } from '../html'

/** The web pages behind links to collections. They are made for people who may not know Orvella. */
export const webPageRoutes: Routes = {
  'GET /shared/:token': ({ state, params }) =>
    collectionPage(findSharedCollectionOrThrow(state, params.token), 'shared'),
  'GET /community/:id': ({ state, params }) =>
    collectionPage(findPublishedCollectionOrThrow(state, params.id), 'published'),
}

/**
 * `how` goes into the page unescaped, so it must stay a fixed word from the routes above. The
 * names, descriptions and picture addresses come from accounts and are escaped.
 */
function collectionPage({ owner, collection }: { owner: Person; collection: Collection }, how: string) {
  const { name, emoji, description, images } = collection
  // Shows the thumbnail if there is one, otherwise the full image; the link leads to the full
  // image.
  const pictures = images.map(
    ({ thumbnail_url, image_url }) =>
      `<a href="${escapeHtml(image_url ?? '')}"><img loading="lazy" alt="" src="${escapeHtml(thumbnail_url ?? image_url ?? '')}"></a>`,
  )
  // Gives "1 picture", but "0 pictures" and "2 pictures".
  const count = `${images.length} picture${images.length === 1 ? '' : 's'}`
  const by = escapeHtml(owner.displayName ?? 'somebody')
  return new CustomResponse({
    body: `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${escapeHtml(name)}</title>
<style>body{margin:0;padding:2.5rem;background:#1a1f28;color:#f3efe6;font:16px sans-serif}h1{margin:0;font:400 2.4rem serif;overflow-wrap:anywhere}p{margin:.4rem 0 2rem;color:#a9b3c1}main{columns:16rem;column-gap:12px}img{display:block;width:100%;margin-bottom:12px;border-radius:4px}</style>
<h1>${escapeHtml(emoji ?? '')} ${escapeHtml(name)}</h1><p>${count}, ${how} by ${by}${description && `. ${escapeHtml(description)}`}</p>
<main>${pictures.join('')}</main></html>`,
  })
}
