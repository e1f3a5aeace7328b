import { isArtSource, type ArtSource } from './artSources'
import type { Artwork } from '../artwork'
import { toLowerCaseSourceName } from './artworkRecords'
import { trimmedOrNull } from '../trimmedOrNull'
import { localFileUrl } from '../pictureUrls/localFileUrl'
import type { Size } from '../bridge/pictures'

const firstFilled = <T>(...values: (T | null | undefined)[]): T | null => values.find(Boolean) ?? null

/**
 * Returns an id as a string, because records contain ids as numbers and as strings. Null for an empty or missing id.
 */
export const idAsText = (id: string | number | null | undefined): string | null => (id ? String(id) : null)

/** The fields that say where a picture is from. */
type Origin = Partial<Pick<Artwork, 'original' | 'source'>>

/**
 * The source of the original picture in lower case, such as "met". If the original isn't known, the source that the
 * record itself names.
 */
export const sourceOfOriginal = ({ original, source }: Origin): string | null =>
  original?.source ?? toLowerCaseSourceName(source)

/**
 * Whether other computers can load the picture, or the picture from which it was made. True for art from catalogues,
 * and also for AI paintings. False for the user's own photos.
 */
export const hasOnlineOriginal = ({ original }: Pick<Artwork, 'original'>): boolean =>
  Boolean(original?.source) && original?.source !== 'local'

/** The catalogue that a picture is from, or null for the user's own pictures and for records without a source. */
export function catalogueOf(artwork: Origin): ArtSource | null {
  const source = sourceOfOriginal(artwork)
  return isArtSource(source) ? source : null
}

/**
 * The source that the picture's own record names. This is "local" for a file on this computer, even if the file was
 * made from a catalogue picture. `sourceOfOriginal` returns the source of the original instead.
 */
export const sourceOfRecord = ({ source, original }: Origin): string | null =>
  firstFilled(source, original?.source)

// The functions below try a picture's addresses in the order that suits their purpose: a preview needs a picture that
// loads quickly, a TV the best one.

/** The address of the largest size. Null if only thumbnails are known. */
export const largestNonThumbnailUrlOf = ({ urls }: Pick<Artwork, 'urls'>): string | null =>
  firstFilled(urls?.raw, urls?.full, urls?.regular)

/**
 * Like `largestNonThumbnailUrlOf`. If only thumbnails or no address are known, returns the address of the catalogue
 * picture from which the artwork was made.
 */
export const ownOrCatalogueUrlOf = (artwork: Pick<Artwork, 'urls' | 'originalRemoteEntry'>): string | null =>
  largestNonThumbnailUrlOf(artwork) ?? largestNonThumbnailUrlOf({ urls: artwork.originalRemoteEntry?.urls })

/** The address of the picture in a size for TVs. Null if only smaller sizes are known. */
export const urlLargeEnoughForTv = ({ urls }: Pick<Artwork, 'urls'>): string | null =>
  firstFilled(urls?.raw, urls?.full)

/**
 * The address of the picture for tiles and progress cards. Prefers small sizes, and leaves out `urls.full` and
 * `urls.raw`, which can be very large. The address of a local file begins with `local-file://`, so the page must
 * convert it with `loadableAddress`.
 */
export const tileUrlOf = ({ urls, localPath }: Pick<Artwork, 'urls' | 'localPath'>): string | null =>
  firstFilled(urls?.thumb, urls?.small, localFileUrl(localPath), urls?.regular)

/**
 * The address of the picture for a large preview. If no larger size is known, this is a thumbnail. Null for a picture
 * that has only a `localPath`.
 */
export const largePreviewUrlOf = ({ urls }: Pick<Artwork, 'urls'>): string | null =>
  firstFilled(urls?.regular, urls?.full, urls?.thumb)

export const shownTitleOrUsernameOf = ({ metadata, title, username }: Artwork): string | null =>
  trimmedOrNull(firstFilled<unknown>(metadata?.title, title, username))

/**
 * The title that is stored when a picture is sent. The record's own title is preferred to the catalogue's, unlike in
 * `shownTitleOrUsernameOf`.
 */
export const titleOrUsernameToStore = ({ metadata, title, username }: Artwork): string | null =>
  firstFilled(title, metadata?.title, username)

/** Null for a picture whose artist is only in its field `username`. */
export const artistOf = ({ metadata, user }: Artwork): string | null =>
  trimmedOrNull(firstFilled<unknown>(metadata?.artist_name, user?.name))

/** When the artwork was created, as the source writes it: a year, a range or an estimate. */
export const creationDateOf = ({ metadata }: Artwork): string | null => trimmedOrNull(metadata?.date_created)

/** The different fields in which sources send a picture's size. */
type Sized = Artwork & {
  image_width?: unknown
  image_height?: unknown
  originalWidth?: unknown
  originalHeight?: unknown
  original_width?: unknown
  original_height?: unknown
  metadata?: { width?: unknown; height?: unknown } | null
}

/**
 * The picture's size in pixels from its record, or null. With it, the tile has the right shape before the picture
 * loads.
 */
export function recordedSizeOf(image: Artwork): Size | null {
  const sized: Sized = image
  const width = Number(
    sized.width || sized.image_width || sized.originalWidth || sized.original_width || sized.metadata?.width,
  )
  const height = Number(
    sized.height ||
      sized.image_height ||
      sized.originalHeight ||
      sized.original_height ||
      sized.metadata?.height,
  )
  return width > 0 && height > 0 && width < Infinity && height < Infinity ? { width, height } : null
}
