import type { ArtworkSnapshot } from './bridge/automations'

/** A name for a picture, made from the first id, path or address in its record. Host and window get the same name. */
export function getArtworkStableId(artwork: Partial<ArtworkSnapshot> | null | undefined): string {
  if (!artwork) return ''
  const { urls } = artwork
  const names: [prefix: string, value: unknown][] = [
    ['asset:', artwork.assetId],
    ['local:', artwork.localPath],
    ['remote:', artwork.remoteImageId],
    ['source-image:', artwork.sourceImageId],
    ['source-item:', artwork.sourceItemId],
    ['id:', artwork.id],
    ['full:', artwork.full_url],
    ['url:', artwork.url],
    ['urls-full:', urls?.full],
    ['urls-regular:', urls?.regular],
    ['urls-thumb:', urls?.thumb],
  ]
  const found = names.find(([, value]) => value)
  return found ? found[0] + String(found[1]) : ''
}
