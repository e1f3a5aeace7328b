import type { Artwork, ArtworkUrls } from './artwork'
import { trimmedOrNull } from './trimmedOrNull'
import { localFileUrl } from './localFileUrl'

/**
 * Records of artworks come from many servers and versions, so the same fact may be stored in one of several fields.
 * Each of these functions tries the fields in the order that suits its purpose: a preview needs a picture that loads
 * quickly, a TV the best one.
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
    artwork.image_source,
    artwork.source,
    artwork.source_name,
    entry?.source,
    entry?.source_name,
    artwork.provider,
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
  first(artwork.source, artwork.source_name, artwork.remoteImageSource, artwork.image_source)

/** The largest size in `urls`, otherwise `full_url` or `url`. Null if the record has only thumbnails. */
export const largestUrlOf = ({ urls, full_url, url }: Artwork): string | null =>
  first(urls?.raw, urls?.full, urls?.regular, full_url, url)

/**
 * Like `largestUrlOf`. If the record has only thumbnails or no address, returns the address of the catalogue picture
 * from which the artwork was made.
 */
export const ownOrCatalogueUrlOf = (artwork: Artwork): string | null =>
  largestUrlOf(artwork) ?? largestUrlOf({ urls: artwork.originalRemoteEntry?.urls })

/** The address of the picture in a size for TVs. Null if the record has only smaller sizes. */
export const urlLargeEnoughForTv = ({ urls, full_url, url }: Artwork): string | null =>
  first(urls?.raw, urls?.full, full_url, url)

/**
 * The address of the picture for tiles and progress cards. Prefers small sizes, and leaves out `urls.full` and
 * `urls.raw`, which can be very large.
 */
export const tileUrlOf = (artwork: Artwork): string | null =>
  first(
    artwork.urls?.thumb,
    artwork.urls?.small,
    urlsInSeparateFields(artwork).thumb,
    localFileUrl(artwork.localPath),
    artwork.urls?.regular,
    artwork.regular_url,
    artwork.url,
  )

/** The address of the picture for a large preview. If the record has no larger size, this is a thumbnail. */
export const largePreviewUrlOf = (artwork: Artwork): string | null =>
  first(
    artwork.urls?.regular,
    artwork.urls?.full,
    artwork.regular_url,
    artwork.full_url,
    artwork.url,
    artwork.thumbnail,
    artwork.thumbnail_url,
    artwork.thumb_url,
    artwork.urls?.thumb,
  )

export const shownTitleOf = ({ metadata, title, name, file_name, username }: Artwork): string | null =>
  trimmedOrNull(first<unknown>(metadata?.title, title, name, file_name, username))

/**
 * The title that is stored when a picture is sent. The record's own title is preferred to the catalogue's, unlike in
 * `shownTitleOf`.
 */
export const storedTitleOf = ({ metadata, title, file_name, username }: Artwork): string | null =>
  first(title, metadata?.title, file_name, username)

export const artistOf = ({ metadata, artist_name, user }: Artwork): string | null =>
  trimmedOrNull(first<unknown>(metadata?.artist_name, artist_name, user?.name))

/** When the artwork was created, as the source writes it: a year, a range or an estimate. */
export const creationDateOf = ({ metadata, date_created }: Artwork): string | null =>
  trimmedOrNull(first<unknown>(metadata?.date_created, date_created))

/** Returns a picture's addresses in the form of `urls`, for records that have the addresses in separate fields. */
export const urlsInSeparateFields = (artwork: Artwork): ArtworkUrls => ({
  thumb: first(artwork.thumb_url, artwork.thumb, artwork.thumbnail_url, artwork.thumbnail),
  regular: first(artwork.regular_url, artwork.regular, artwork.url),
  full: first(artwork.full_url, artwork.full, artwork.url),
  raw: first(artwork.raw_url, artwork.raw),
})

/** Adds `urls` and `id` to a picture's record if they are missing. */
export function withUrlsAndId<Item extends Artwork>(item: Item): Item & Artwork {
  const { thumb_url: thumb, regular_url: regular, full_url: full } = item
  return { ...item, id: item.id || item.image_id, urls: item.urls ?? { thumb, regular, full } }
}
