import type { Artwork } from '../../../shared/artwork'
import type { SyncStatusItem, TvSyncStatus } from '../../../shared/bridge/library'
import { thumbnailSrc } from '../../window/imageUrls'
import { sendFailureMessage } from '../../window/sendFailureMessage'

interface FailedSyncImage {
  key: string
  label: string
  thumbnail: string | null
  error: string
}

const idsOf = ({ assetId, id, original }: Artwork) => [assetId, id, original?.id].filter(Boolean).map(String)

/** The pictures that a sync couldn't send, each with its name and thumbnail from the collection, and the reason. */
export function getFailedSyncImages(
  status: Pick<TvSyncStatus, 'items'> | null | undefined,
  images: readonly Artwork[],
): FailedSyncImage[] {
  const places = new Map<string, number>()
  images.forEach((image, place) => {
    for (const id of idsOf(image)) if (!places.has(id)) places.set(id, place)
  })
  const placeOf = ({ assetId, itemId, sourceItemId }: SyncStatusItem) =>
    [assetId, itemId, sourceItemId]
      .map((id) => (id ? places.get(String(id)) : undefined))
      .find((place) => place !== undefined)

  return Object.values(status?.items ?? {})
    .filter((record) => record.status === 'failed')
    .map((record, index) => {
      const place = placeOf(record)
      const image = place === undefined ? null : images[place]!
      return {
        key: `${record.syncItemId || record.itemId}-${index}`,
        label: (image && nameOf(image)) || `Image ${(place ?? index) + 1}`,
        thumbnail: image && thumbnailSrc(image),
        error: sendFailureMessage(record.error, null, 'sync picture'),
      }
    })
}

const nameOf = ({ title, metadata, localPath }: Artwork) =>
  title || metadata?.title || localPath?.split(/[/\\]/).at(-1)
