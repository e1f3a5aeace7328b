import type { Artwork, ArtworkUrls } from '../artwork'
import { unwrapImageProxyUrl } from './imageProxy'

const SNAPSHOT_KEYS = [
  'id',
  'image_id',
  'assetId',
  'source',
  'source_name',
  'image_source',
  'title',
  'isLocal',
  'isManagedLocalAsset',
  'localPath',
  'localUrl',
  'thumbnail',
  'thumb_url',
  'regular_url',
  'full_url',
  'url',
  'username',
  'profile_image',
] as const

const URL_SIZES = ['thumb', 'small', 'regular', 'full', 'raw'] as const

/** What a recipe keeps of a photo, so that its slot can be shown and rendered without looking anything up. */
export type CollageImageSnapshot = Pick<Artwork, (typeof SNAPSHOT_KEYS)[number]> & { urls?: ArtworkUrls }

/** The sources whose photos no other device can fetch. Earlier uploads ("desktop-upload") have an address. */
export const LOCAL_SOURCES: readonly string[] = ['', 'local', 'collage']

const firstFilled = <T>(...values: T[]) => values.find(Boolean)

/** Which photo it is, within which source. */
export function normalizeCellSourceRef(photo: Artwork): { source: string; id: string | null } {
  const { source, source_name, image_source, isLocal, localPath } = photo
  const id = firstFilled(
    photo.image_id,
    photo.remoteImageId,
    photo.assetId,
    photo.id,
    photo.fileHash,
    localPath,
  )
  return {
    source: firstFilled(source, source_name, image_source) ?? (isLocal || localPath ? 'local' : 'remote'),
    id: id ? String(id) : null,
  }
}

export function snapshotCollageImage(photo: Artwork | null | undefined): CollageImageSnapshot | null {
  if (!photo) return null
  const kept = SNAPSHOT_KEYS.filter((key) => photo[key] != null).map((key) => [
    key,
    /url$/i.test(key) ? unwrapImageProxyUrl(photo[key]) : photo[key],
  ])
  return { ...Object.fromEntries(kept), ...(photo.urls && { urls: snapshotUrls(photo.urls) }) }
}

const snapshotUrls = (urls: ArtworkUrls): ArtworkUrls =>
  Object.fromEntries(
    URL_SIZES.filter((size) => urls[size]).map((size) => [size, unwrapImageProxyUrl(urls[size])]),
  )

const isHttpUrl = (value: unknown): value is string =>
  typeof value === 'string' && /^https?:\/\//i.test(value)

/** The largest copy that any device can download; null when the photo exists only on this computer. */
export function findPhotoSourceUrl(photo: CollageImageSnapshot | null | undefined): string | null {
  const { urls, full_url, regular_url, url } = photo ?? {}
  const address = [urls?.raw, urls?.full, full_url, urls?.regular, regular_url, url].find(isHttpUrl)
  return address ? unwrapImageProxyUrl(address) : null
}

/**
 * A collection gives its local file, which is already cropped for the panel. A collage is made from the catalogue
 * picture behind it: crops refer to that one, and every device can fetch it.
 */
export function toCollageSourceImage(photo: Artwork): Artwork {
  const entry = photo.originalRemoteEntry
  if (!entry || !(photo.isLocal || photo.localPath)) return photo
  const source = entry.source || entry.source_name || ''
  const id = entry.image_id || entry.id
  const urls = entry.urls ?? {}
  if (LOCAL_SOURCES.includes(source) || !id || !findPhotoSourceUrl({ urls })) return photo
  return {
    id,
    image_id: id,
    source,
    source_name: source,
    urls,
    title: photo.title || entry.title || null,
    username: entry.username || photo.username || null,
    profile_image: entry.profile_image || photo.profile_image || null,
    quality: entry.quality || null,
  }
}
