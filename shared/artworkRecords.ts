import type { Artwork, ArtworkUrls } from './artwork'

/**
 * A picture as servers, stored files and earlier versions describe it. The same fact may be in one of several fields.
 * Only `readArtwork` chooses among them.
 */
export interface ArtworkRecord extends Artwork {
  kind?: string | null
  name?: string | null
  file_name?: string | null
  thumb?: string | null
  thumb_url?: string | null
  thumbnail?: string | null
  thumbnail_url?: string | null
  regular?: string | null
  regular_url?: string | null
  full?: string | null
  full_url?: string | null
  raw?: string | null
  raw_url?: string | null
  url?: string | null
  image_source?: string | null
  provider?: string | null
  imageId?: string | number | null
  originalImageId?: string | number | null
  variant_key?: string | null
  artist_name?: string | null
  date_created?: string | null
}

/** Converts a record from a server or a stored file into an artwork. Other fields of the record are kept. */
export function readArtwork<Item extends ArtworkRecord>(
  record: Item,
): Artwork & Omit<Item, keyof ArtworkRecord> {
  const { metadata, artist_name, date_created } = record
  const image_id = record.image_id || record.imageId || record.originalImageId
  const read: Artwork = {
    id: record.id || image_id,
    image_id,
    title: record.title || record.name || record.file_name,
    source: record.source || record.source_name || record.image_source || record.provider,
    remoteImageSource: record.remoteImageSource || record.image_source,
    variantKey: record.variantKey || record.variant_key,
    urls: readUrls(record),
    metadata:
      artist_name || date_created
        ? { artist_name, date_created, ...withoutEmptyFields(metadata ?? {}) }
        : metadata,
  }
  return { ...record, ...withoutEmptyFields(read) }
}

const withoutEmptyFields = <T extends object>(record: T): Partial<T> =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => Boolean(value))) as Partial<T>

/** The record's addresses by size. The size of its `url` isn't known, so `urls` is preferred to it. */
function readUrls({ urls, url: anySize, ...record }: ArtworkRecord): ArtworkUrls | null | undefined {
  const url = largestOf(urls) ? null : anySize
  const found = withoutEmptyFields<ArtworkUrls>({
    thumb: record.thumb_url || record.thumb || record.thumbnail_url || record.thumbnail,
    regular: url || record.regular_url || record.regular,
    full: record.full_url || record.full || url,
    raw: record.raw_url || record.raw,
  })
  const isComplete = Object.keys(found).every((size) => urls?.[size as keyof ArtworkUrls])
  const none = { thumb: null, regular: null, full: null, raw: null }
  return isComplete ? urls : { ...none, ...found, ...withoutEmptyFields(urls ?? {}) }
}

const largestOf = (urls: ArtworkUrls | null | undefined) => urls?.raw || urls?.full || urls?.regular
