import { catalogueOf } from './artworkReaders'
import type { ArtworkSnapshot } from './bridge/automations'

/**
 * A name for a picture, made from the first id, path or address in its record. Host and window get the same name. Works
 * of two museums can have the same id, so the museum is part of the name.
 */
export function getArtworkStableId(artwork: Partial<ArtworkSnapshot> | null | undefined): string {
  if (!artwork) return ''
  const { urls } = artwork
  const catalogue = catalogueOf(artwork)
  const inCatalogue = (id: string | null | undefined) => (id && catalogue ? `${id} (${catalogue})` : id)
  const names: [prefix: string, value: unknown][] = [
    ['asset:', artwork.assetId],
    ['local:', artwork.localPath],
    ['remote:', inCatalogue(artwork.remoteImageId)],
    ['source-image:', inCatalogue(artwork.sourceImageId)],
    ['source-item:', inCatalogue(artwork.sourceItemId)],
    ['id:', inCatalogue(artwork.id)],
    ['full:', artwork.full_url],
    ['url:', artwork.url],
    ['urls-full:', urls?.full],
    ['urls-regular:', urls?.regular],
    ['urls-thumb:', urls?.thumb],
  ]
  const found = names.find(([, value]) => value)
  return found ? found[0] + String(found[1]) : ''
}
