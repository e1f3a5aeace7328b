import type { Artwork } from '../../../shared/artwork'

/** Fills in all fields for an artwork's addresses, ids and source, because each art source sets only some of them. */
export function normalizeArtItem(item: Artwork): Artwork {
  const { isLocal, originalRemoteEntry: entry, user, quality = null } = item
  const urls = { ...item.urls }
  const remoteId =
    item.remoteImageId || item.image_id || entry?.image_id || entry?.id || (!isLocal && item.id) || null
  const remoteSource =
    item.remoteImageSource || item.source || item.source_name || entry?.source || entry?.source_name || null
  const id = item.id || item.image_id || remoteId
  const image_id = item.image_id || remoteId
  const source = item.source || item.source_name || remoteSource
  const source_name = item.source_name || item.source || remoteSource
  const avatar = user?.profile_image
  const ownEntry = remoteId &&
    remoteSource && {
      id: remoteId,
      image_id: remoteId,
      source,
      source_name,
      urls,
      username: item.username || user?.username || user?.name || null,
      profile_image: item.profile_image || avatar?.medium || avatar?.small || null,
      quality,
    }
  return {
    ...item,
    urls,
    id,
    image_id,
    source,
    source_name,
    remoteImageId: item.remoteImageId || (remoteId === null ? null : String(remoteId)),
    remoteImageSource: item.remoteImageSource || remoteSource,
    originalRemoteEntry: entry ?? (ownEntry || null),
  }
}
