import type { Artwork, ArtworkUrls } from '../artwork'
import { artworkFromRecord, type ArtworkRecord } from '../artwork/artworkRecords'
import { unwrapImageProxyUrl } from './photoDownloadUrl'
import { isWebAddress } from '../pictureUrls/webAddress'

const SNAPSHOT_KEYS = [
  'id',
  'assetId',
  'source',
  'title',
  'localPath',
  'pictureArea',
  'username',
  'profile_image',
] as const

const URL_SIZES = ['thumb', 'small', 'regular', 'full', 'raw'] as const

/**
 * The fields of a photo that a collage's recipe stores. They are enough to show and render the photo without any other
 * record of it. Recipes of earlier versions spell some of them differently.
 */
export type CollageImageSnapshot = ArtworkRecord

/**
 * The values of `source` for photos that other devices can't download. "desktop-upload" isn't among them: earlier
 * versions have uploaded these photos, so other devices can download them.
 */
export const LOCAL_SOURCES: readonly string[] = ['', 'local', 'collage']

/**
 * Returns the source and the id by which `buildCollageVariantKey` recognises a photo. For a library file that was made
 * from a catalogue picture, the id is that of the catalogue picture, but the source is "local".
 */
export function normalizeCellSourceRef(photo: Artwork): { source: string; id: string | null } {
  const { original, source, localPath } = photo
  const id = original?.id || photo.assetId || photo.id || photo.fileHash || localPath
  return { source: source || (localPath ? 'local' : 'remote'), id: id ? String(id) : null }
}

/** Returns the fields of a photo that a collage's recipe stores. Creates no picture. */
export function snapshotCollageImage(photo: Artwork | null | undefined): CollageImageSnapshot | null {
  if (!photo) return null
  const { original, assetId, localPath, urls } = photo
  return {
    ...Object.fromEntries(SNAPSHOT_KEYS.filter((key) => photo[key] != null).map((key) => [key, photo[key]])),
    ...(original && !localPath && { image_id: original.id }),
    ...(localPath && { isLocal: true, ...(assetId && { isManagedLocalAsset: true }) }),
    ...(urls && { urls: snapshotUrls(urls) }),
  }
}

const snapshotUrls = (urls: ArtworkUrls): ArtworkUrls =>
  Object.fromEntries(
    URL_SIZES.filter((size) => urls[size]).map((size) => [size, unwrapImageProxyUrl(urls[size])]),
  )

/** The address of the largest copy that every device can download. Null if the photo exists only on this computer. */
export function findOnlinePhotoUrl(photo: CollageImageSnapshot | null | undefined): string | null {
  const { urls } = artworkFromRecord(photo ?? {})
  const address = [urls?.raw, urls?.full, urls?.regular].find(isWebAddress)
  return address ? unwrapImageProxyUrl(address) : null
}

/**
 * Returns the catalogue picture from which a collection's local file was made, and other photos unchanged. The file is
 * already cropped for the TV's panel. A collage needs the whole picture, which every device can download.
 */
export function toUncroppedOriginalIfOnline(photo: Artwork): Artwork {
  const { original, originalRemoteEntry: entry } = photo
  if (!original || !entry || !photo.localPath) return photo
  const { source } = original
  const urls = entry.urls ?? {}
  if (LOCAL_SOURCES.includes(source ?? '') || !findOnlinePhotoUrl({ urls })) return photo
  return {
    id: original.id,
    original,
    source,
    urls,
    title: photo.title || entry.title || null,
    username: entry.username || photo.username || null,
    profile_image: entry.profile_image || photo.profile_image || null,
    quality: entry.quality || null,
  }
}
