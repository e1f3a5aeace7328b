import type { Artwork, ArtworkMetadata } from '../../../shared/artwork'
import { titleOrUsernameToStore } from '../../../shared/artwork/artworkReaders'
import type { ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import type { ArtworkOnTvs } from './sentArtState'

const METADATA_FIELDS = [
  'title',
  'artist_name',
  'date_created',
  'medium',
  'dimensions',
  'museum_location',
  'department',
  'art_movement',
  'style',
  'period',
  'genre',
  'classification',
  'credit_line',
  'accession_number',
  'source_object_id',
  'tags',
] as const
const KEPT_TAGS = 8

/**
 * Returns the first of the given addresses that leads to a picture. An imported photo's thumbnail is a data URL, which
 * contains the picture itself. Such addresses aren't stored, because they would add about 100 KB for each sent photo.
 */
const firstAddress = (...urls: (string | null | undefined)[]): string | null =>
  urls.find((url) => url && !url.startsWith('data:')) ?? null

const firstPresentOrNull = <T>(...values: (T | null | undefined)[]): T | null => values.find(Boolean) ?? null

/**
 * Returns only those fields of an artwork that are stored after a send. They are enough to show its title, to recognise
 * it and to make its file again.
 */
export function storedFieldsOf(artwork: Artwork): ArtworkRecord {
  const { urls, recipe, original, sourceItemId } = artwork
  const originalId = original?.id ?? null
  const source = firstPresentOrNull(original?.source, artwork.source)
  return {
    kind: artwork.localPath ? 'local' : 'remote',
    id: firstPresentOrNull(artwork.id, originalId, artwork.assetId),
    title: titleOrUsernameToStore(artwork),
    source,
    remoteImageSource: source,
    sourceItemId: firstPresentOrNull(sourceItemId, originalId),
    sourceImageId: originalId,
    remoteImageId: originalId,
    metadata: snapshotOfMetadata(artwork.metadata),
    username: artwork.username || null,
    urls: urls
      ? {
          raw: firstAddress(urls.raw),
          full: firstAddress(urls.full),
          regular: firstAddress(urls.regular),
          thumb: firstAddress(urls.thumb),
        }
      : null,
    full_url: firstAddress(urls?.full, urls?.regular),
    url: firstAddress(urls?.regular, urls?.full),
    assetId: artwork.assetId || null,
    localPath: artwork.localPath || null,
    recipe: typeof recipe === 'object' ? recipe : null,
    defaultFraming: artwork.defaultFraming ?? null,
    ...(artwork.isAnotherUsers && { isAnotherUsers: true }),
  }
}

/**
 * Makes an artwork from the web address or asset id of a record that contains no artwork. Null if the record has
 * neither.
 */
export function artworkFromUrlOrAssetId({
  kind,
  source,
  assetId,
  remoteUrl: url,
}: ArtworkOnTvs): ArtworkRecord | null {
  if (!url && !assetId) return null
  return {
    ...storedFieldsOf({ original: null }),
    kind: kind === 'local-asset' ? 'local' : 'remote',
    id: assetId || url,
    source,
    remoteImageSource: source,
    urls: url ? { raw: null, full: url, regular: url, thumb: url } : null,
    full_url: url,
    url,
    assetId,
  }
}

function snapshotOfMetadata(metadata: ArtworkMetadata | null | undefined): ArtworkMetadata | null {
  const kept = METADATA_FIELDS.map(
    (field) => [field, normalizeMetadataValue(metadata?.[field])] as const,
  ).filter(([, value]) => value !== null)
  return kept.length > 0 ? Object.fromEntries(kept) : null
}

function normalizeMetadataValue(value: unknown): unknown {
  if (typeof value === 'string') return value.trim() || null
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  if (!Array.isArray(value)) return null
  const items = value.map(normalizeMetadataValue).filter(Boolean).slice(0, KEPT_TAGS)
  return items.length > 0 ? items : null
}
