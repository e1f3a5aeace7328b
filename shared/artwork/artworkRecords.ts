import type { Artwork, ArtworkUrls, Original, RemoteEntry } from '../artwork'
import { trimmedOrNull } from '../trimmedOrNull'

type Id = string | number | null

/** The catalogue's record of the picture from which a library file was made, as it is stored. */
export interface StoredRemoteEntry extends RemoteEntry {
  id?: Id
  image_id?: Id
  source?: string | null
  source_name?: string | null
}

/** The fields in which servers, stored files and earlier versions have a picture's id and source. */
interface OriginalSpellings {
  image_id?: Id
  imageId?: Id
  originalImageId?: Id
  remoteImageId?: Id
  sourceImageId?: Id
  image_source?: string | null
  source_name?: string | null
  provider?: string | null
  remoteImageSource?: string | null
  originalRemoteEntry?: StoredRemoteEntry | null
}

/**
 * A picture as servers, stored files and earlier versions describe it. The same fact may be in one of several fields.
 * Only `artworkFromRecord` chooses among them.
 */
export interface ArtworkRecord extends Omit<Artwork, 'original' | 'originalRemoteEntry'>, OriginalSpellings {
  original?: Original | null
  kind?: string | null
  isLocal?: boolean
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
  variant_key?: string | null
  artist_name?: string | null
  date_created?: string | null
}

/** Converts a record from a server or a stored file into an artwork. Other fields of the record are kept. */
export function artworkFromRecord<Item extends ArtworkRecord>(
  record: Item,
): Artwork & Omit<Item, keyof ArtworkRecord> {
  const { metadata, artist_name, date_created } = record
  const original = originalFromRecord(record)
  const read: Partial<Artwork> = {
    id: record.id || record.image_id || original?.id,
    title: record.title || record.name || record.file_name,
    source: record.source || record.source_name || record.image_source || record.provider,
    variantKey: record.variantKey || record.variant_key,
    urls: readUrls(record),
    metadata:
      artist_name || date_created
        ? { artist_name, date_created, ...withoutEmptyFields(metadata ?? {}) }
        : metadata,
  }
  return { ...record, ...withoutEmptyFields(read), original }
}

/**
 * The record in which scenes and the library store a whole artwork. It also has the fields in which earlier versions of
 * Orvella look for `original`.
 */
export function toStoredArtwork(artwork: Artwork): ArtworkRecord {
  const { original, originalRemoteEntry: entry, localPath } = artwork
  const record = localPath ? { ...artwork, isLocal: true } : artwork
  if (!original) return record
  const { id, source } = original
  return {
    ...record,
    image_id: id,
    remoteImageId: id,
    remoteImageSource: source,
    ...(entry && { originalRemoteEntry: { ...entry, id, image_id: id, source, source_name: source } }),
  }
}

/** Finds out which picture a record is about. */
export function originalFromRecord(record: ArtworkRecord): Original | null {
  if (record.original !== undefined) return record.original
  const { id: ownId, isLocal, originalRemoteEntry: entry } = record
  // The id of a file on this computer names the file, and not the picture.
  const isOfCatalogue = !isLocal && !String(ownId).startsWith('local-')
  const id =
    record.remoteImageId ||
    entry?.image_id ||
    entry?.id ||
    record.image_id ||
    record.imageId ||
    record.originalImageId ||
    record.sourceImageId ||
    (record.sourceKind === 'remote' && record.sourceItemId) ||
    (isOfCatalogue && ownId)
  const source =
    record.remoteImageSource ||
    entry?.source ||
    entry?.source_name ||
    record.image_source ||
    record.source ||
    record.source_name ||
    record.provider
  return id ? { source: toLowerCaseSourceName(source), id: String(id) } : null
}

/** The name of a source in the form in which sources are compared. */
export const toLowerCaseSourceName = (source: unknown): string | null =>
  trimmedOrNull(source)?.toLowerCase() ?? null

const withoutEmptyFields = <T extends object>(record: T): Partial<T> =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => Boolean(value))) as Partial<T>

/** The record's addresses by size. The size of its `url` isn't known, so `urls` is preferred to it. */
function readUrls({ urls, url: anySize, ...record }: ArtworkRecord): ArtworkUrls | null | undefined {
  const url = largestUrlOf(urls) ? null : anySize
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

const largestUrlOf = (urls: ArtworkUrls | null | undefined) => urls?.raw || urls?.full || urls?.regular
