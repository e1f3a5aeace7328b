import type { Artwork } from './artwork'
import { catalogueIdsOf, trackedSourceOf, trackedUrlOf } from './artworkReaders'
import { hashString } from './frameMatting/artworkRecipe'

export interface ArtworkTrackingPayload {
  /**
   * The keys under which the record of sent art stores an artwork. There are several, so that the artwork is recognised
   * whether it comes from a search, a collection, the disk or another device.
   */
  candidateKeys: string[]
  primaryKey: string | null
  kind: 'local-asset' | 'remote' | 'local-file' | null
  assetId: string | null
  variantKey: string | null
  source: string | null
  remoteIds: string[]
  remoteUrl: string | null
  localPath: string | null
}

/** Makes different spellings of the same address equal. */
export function normalizeUrl(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text) return null
  try {
    return new URL(text).href
  } catch {
    return text
  }
}

export const getRemoteImageUrl = (artwork: Artwork): string | null => normalizeUrl(trackedUrlOf(artwork))

export function buildArtworkTrackingPayload(artwork: Artwork): ArtworkTrackingPayload {
  const assetId = artwork.assetId ? String(artwork.assetId) : null
  const variantKey = artwork.variantKey ? String(artwork.variantKey) : null
  const localPath = typeof artwork.localPath === 'string' && artwork.localPath ? artwork.localPath : null
  const source = trackedSourceOf(artwork)

  // A picture with a crop or mat that the user has chosen counts as a separate artwork. Framing that only fits it to
  // the screen doesn't matter.
  const isOwnPicture = Boolean(artwork.trackAsDistinctVariant && variantKey && !artwork.defaultFraming)
  const remoteIds = isOwnPicture ? [] : catalogueIdsOf(artwork)
  const remoteUrl = isOwnPicture ? null : getRemoteImageUrl(artwork)

  const keys = [
    assetId && `asset:${assetId}`,
    variantKey && `variant:${variantKey}`,
    ...remoteIds.flatMap((id) => [`remote-id:${id}`, source && `remote:${source}:${id}`]),
    remoteUrl && `remote-url:${hashString(remoteUrl)}`,
    localPath && `local-file:${localPath}`,
  ]
  const candidateKeys = [...new Set(keys)].filter((key): key is string => Boolean(key))
  const isRemote = remoteIds.length > 0 || remoteUrl !== null
  return {
    candidateKeys,
    primaryKey: candidateKeys[0] ?? null,
    kind: assetId ? 'local-asset' : isRemote ? 'remote' : localPath ? 'local-file' : null,
    assetId,
    variantKey,
    source,
    remoteIds,
    remoteUrl,
    localPath,
  }
}

/**
 * Returns only the fields from which an artwork's keys are made. The window sends thousands of artworks to the host,
 * and this is a tenth of their data.
 */
export function trackingFactsOf(artwork: Artwork): Artwork {
  const { originalRemoteEntry: entry } = artwork
  const facts: Artwork = {
    assetId: artwork.assetId,
    variantKey: artwork.variantKey,
    trackAsDistinctVariant: artwork.trackAsDistinctVariant,
    defaultFraming: artwork.defaultFraming,
    localPath: artwork.localPath,
    isLocal: artwork.isLocal,
    remoteImageId: artwork.remoteImageId,
    sourceItemId: artwork.sourceItemId,
    sourceImageId: artwork.sourceImageId,
    image_id: artwork.image_id,
    id: artwork.id,
    originalRemoteEntry: entry && { id: entry.id, image_id: entry.image_id },
    remoteImageSource: trackedSourceOf(artwork),
    url: trackedUrlOf(artwork),
  }
  return Object.fromEntries(Object.entries(facts).filter(([, value]) => Boolean(value)))
}
