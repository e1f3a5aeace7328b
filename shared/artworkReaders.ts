import type { Artwork } from './artwork'
import { trimmedOrNull } from './trimmedOrNull'
import { localFileUrl } from './localFileUrl'

/**
 * Each of these functions tries the fields of an artwork in the order that suits its purpose: a preview needs a picture
 * that loads quickly, a TV the best one.
 */

const first = <T>(...values: (T | null | undefined)[]): T | null => values.find(Boolean) ?? null

const textIds = (ids: (string | number | null | undefined)[]): string[] => [
  ...new Set(ids.filter(Boolean).map(String)),
]

/**
 * Returns an id as a string, because records contain ids as numbers and as strings. Null for an empty or missing id.
 */
export const idAsText = (id: string | number | null | undefined): string | null => (id ? String(id) : null)

/** Returns all ids that catalogues may have given to the picture, but not the id of a local file. */
export function idsInCatalogues(artwork: Artwork): string[] {
  const { id, isLocal, originalRemoteEntry: entry } = artwork
  const isCatalogueId =
    !isLocal && (typeof id === 'number' || (typeof id === 'string' && !id.startsWith('local-')))
  return textIds([
    artwork.remoteImageId,
    artwork.sourceItemId,
    artwork.sourceImageId,
    artwork.image_id,
    entry?.image_id,
    entry?.id,
    isCatalogueId ? id : null,
  ])
}

/**
 * The name of the picture's source in lower case, such as "met" or "unsplash". Two catalogues may use the same id for
 * different pictures, so compare the sources as well as the ids.
 */
export function normalizedSourceOf(artwork: Artwork): string | null {
  const { originalRemoteEntry: entry } = artwork
  const source = first<unknown>(
    artwork.remoteImageSource,
    artwork.source,
    artwork.source_name,
    entry?.source,
    entry?.source_name,
  )
  return trimmedOrNull(source)?.toLowerCase() ?? null
}

const catalogues = new Set(['unsplash', 'wikimedia', 'met', 'artic', 'cleveland', 'smithsonian'])

/**
 * True if the sources are two different catalogues. Their pictures are different even if the ids are the same, because
 * several museums number their works. False if one of the sources isn't a catalogue. Only pass sources from
 * `normalizedSourceOf`.
 */
export const areDifferentCatalogues = (left: string | null, right: string | null): boolean =>
  left !== right && catalogues.has(left ?? '') && catalogues.has(right ?? '')

/** The catalogue that a picture is from, or null for the user's own pictures and for records without a source. */
export function catalogueOf(artwork: Artwork): string | null {
  const source = normalizedSourceOf(artwork)
  return source && catalogues.has(source) ? source : null
}

/** The name of the picture's source, for the user. */
export const shownSourceOf = (artwork: Artwork): string | null =>
  first(artwork.source, artwork.source_name, artwork.remoteImageSource)

/** The address of the largest size. Null if only thumbnails are known. */
export const largestUrlOf = ({ urls }: Pick<Artwork, 'urls'>): string | null =>
  first(urls?.raw, urls?.full, urls?.regular)

/**
 * Like `largestUrlOf`. If only thumbnails or no address are known, returns the address of the catalogue picture from
 * which the artwork was made.
 */
export const ownOrCatalogueUrlOf = (artwork: Artwork): string | null =>
  largestUrlOf(artwork) ?? largestUrlOf({ urls: artwork.originalRemoteEntry?.urls })

/** The address of the picture in a size for TVs. Null if only smaller sizes are known. */
export const urlLargeEnoughForTv = ({ urls }: Artwork): string | null => first(urls?.raw, urls?.full)

/**
 * The address of the picture for tiles and progress cards. Prefers small sizes, and leaves out `urls.full` and
 * `urls.raw`, which can be very large.
 */
export const tileUrlOf = ({ urls, localPath }: Artwork): string | null =>
  first(urls?.thumb, urls?.small, localFileUrl(localPath), urls?.regular)

/** The address of the picture for a large preview. If no larger size is known, this is a thumbnail. */
export const largePreviewUrlOf = ({ urls }: Artwork): string | null =>
  first(urls?.regular, urls?.full, urls?.thumb)

export const shownTitleOf = ({ metadata, title, username }: Artwork): string | null =>
  trimmedOrNull(first<unknown>(metadata?.title, title, username))

/**
 * The title that is stored when a picture is sent. The record's own title is preferred to the catalogue's, unlike in
 * `shownTitleOf`.
 */
export const storedTitleOf = ({ metadata, title, username }: Artwork): string | null =>
  first(title, metadata?.title, username)

export const artistOf = ({ metadata, user }: Artwork): string | null =>
  trimmedOrNull(first<unknown>(metadata?.artist_name, user?.name))

/** When the artwork was created, as the source writes it: a year, a range or an estimate. */
export const creationDateOf = ({ metadata }: Artwork): string | null => trimmedOrNull(metadata?.date_created)
