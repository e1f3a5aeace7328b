import type { Artwork, ArtworkUrls } from './artwork'

/**
 * Records of artworks come from many hands, and each fact may stand under several names. These readers know the
 * names. Their orders differ on purpose: a preview wants the picture that loads quickly, a TV the best one.
 */

const first = <T>(...values: (T | null | undefined)[]): T | null => values.find(Boolean) ?? null

/** An empty or odd value counts as chosen: no later name is tried for it. */
const trimmed = (value: unknown): string | null => (typeof value === 'string' && value.trim()) || null

const textIds = (ids: (string | number | null | undefined)[]): string[] => [
  ...new Set(ids.filter(Boolean).map(String)),
]

/** Every id under which a catalogue may know the picture. A local file's own id is none. */
export function catalogueIdsOf(artwork: Artwork): string[] {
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

/** The source by which tracking tells two catalogues' ids apart. */
export function trackedSourceOf(artwork: Artwork): string | null {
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
  return trimmed(source)?.toLowerCase() ?? null
}

/** The source that a preview names. */
export const shownSourceOf = (artwork: Artwork): string | null =>
  first(artwork.source, artwork.source_name, artwork.remoteImageSource, artwork.image_source)

/** The picture to download for a render, a sync or an automation. */
export const downloadUrlOf = ({ urls, full_url, url }: Artwork): string | null =>
  first(urls?.raw, urls?.full, urls?.regular, full_url, url)

/** As for a download; a local render is known by the address of what it was made from. */
export const trackedUrlOf = (artwork: Artwork): string | null =>
  downloadUrlOf(artwork) ?? downloadUrlOf({ urls: artwork.originalRemoteEntry?.urls })

/** The picture to download when one is sent by itself: only the best will do. */
export const sentUrlOf = ({ urls, full_url, url }: Artwork): string | null =>
  first(urls?.raw, urls?.full, full_url, url)

/** The picture to show large on the screen. */
export const largeUrlOf = (artwork: Artwork): string | null =>
  first(
    artwork.urls?.regular,
    artwork.urls?.full,
    artwork.regular_url,
    artwork.full_url,
    artwork.url,
    artwork.thumbnail,
    artwork.thumbnail_url,
    artwork.thumb_url,
  )

export const shownTitleOf = ({ metadata, title, name, file_name, username }: Artwork): string | null =>
  trimmed(first<unknown>(metadata?.title, title, name, file_name, username))

/** The title that the record of a TV's art keeps. */
export const trackedTitleOf = ({ metadata, title, file_name, username }: Artwork): string | null =>
  first(title, metadata?.title, file_name, username)

export const artistOf = ({ metadata, artist_name, user }: Artwork): string | null =>
  trimmed(first<unknown>(metadata?.artist_name, artist_name, user?.name))

/** As the source writes it: a year, a span, a guess. */
export const createdOf = ({ metadata, date_created }: Artwork): string | null =>
  trimmed(first<unknown>(metadata?.date_created, date_created))

/**
 * The addresses of a record that may have them side by side instead of under `urls`, as batches and collections
 * need them: one spelling or another, any size that there is.
 */
export const flatUrlsOf = (artwork: Artwork): ArtworkUrls => ({
  thumb: first(artwork.thumb_url, artwork.thumb, artwork.thumbnail_url, artwork.thumbnail),
  regular: first(artwork.regular_url, artwork.regular, artwork.url),
  full: first(artwork.full_url, artwork.full, artwork.url),
  raw: first(artwork.raw_url, artwork.raw),
})

/** A chart's, an artist's or a search's item in the form that is shown, sent and saved. */
export function withSizedUrls<Item extends Artwork>(item: Item): Item & Artwork {
  const { thumb_url: thumb, regular_url: regular, full_url: full } = item
  return { ...item, id: item.id || item.image_id, urls: item.urls ?? { thumb, regular, full } }
}
