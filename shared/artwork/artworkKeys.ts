import { isArtSource } from './artSources'
import type { Artwork } from '../artwork'
import { sourceOfOriginal, ownOrCatalogueUrlOf } from './artworkReaders'
import { isCollageRecipe } from '../collageLayouts'
import { buildArtworkVariantKey } from '../frameMatting'
import { hashString } from '../frameMatting/artworkRecipe'

export interface ArtworkKeys {
  /**
   * The keys under which the record of sent art stores an artwork. There are several, so that the artwork is recognised
   * whether it comes from a search, a collection, the disk or another device.
   */
  keys: string[]
  kind: 'local-asset' | 'remote' | 'local-file' | null
  assetId: string | null
  source: string | null
  remoteUrl: string | null
}

/**
 * Returns the same text for different spellings of the same address. Text that isn't a valid address is only trimmed.
 * Null if the value isn't a text or is blank.
 */
export function normalizeUrl(urlOrOtherText: unknown): string | null {
  const text = typeof urlOrOtherText === 'string' ? urlOrOtherText.trim() : ''
  if (!text) return null
  try {
    return new URL(text).href
  } catch {
    return text
  }
}

/** The address by which an artwork is recognised: its own or, if it has none, that of its catalogue picture. */
export const normalizedOwnOrCatalogueUrlOf = (
  artwork: Pick<Artwork, 'urls' | 'originalRemoteEntry'>,
): string | null => normalizeUrl(ownOrCatalogueUrlOf(artwork))

/** Returns the keys by which the record of sent art recognises an artwork. */
export function artworkKeysOf(artwork: Artwork): ArtworkKeys {
  const { variantKey, trackAsDistinctVariant, defaultFraming } = withVariantKey(artwork)
  const assetId = artwork.assetId ? String(artwork.assetId) : null
  const localPath = localPathOf(artwork)
  const source = sourceOfOriginal(artwork)

  // A picture with a crop or mat that the user has chosen counts as a separate artwork. Automatic framing, which only
  // fits a picture to the screen, doesn't count.
  const isSeparate = Boolean(trackAsDistinctVariant && variantKey && !defaultFraming)
  const remoteId = isSeparate ? null : artwork.original?.id
  const remoteUrl = isSeparate ? null : normalizedOwnOrCatalogueUrlOf(artwork)

  const keys = [
    assetId && `asset:${assetId}`,
    ...(variantKey ? framingKeysOf(artwork, String(variantKey)) : []),
    remoteId && `remote-id:${remoteId}`,
    remoteId && source && `remote:${source}:${remoteId}`,
    remoteUrl && `remote-url:${hashString(remoteUrl)}`,
    localPath && `local-file:${localPath}`,
    artwork.fileHash && `file-hash:${artwork.fileHash}`,
  ]
  const isRemote = Boolean(remoteId || remoteUrl)
  return {
    keys: [...new Set(keys)].filter((key): key is string => Boolean(key)),
    kind: assetId ? 'local-asset' : isRemote ? 'remote' : localPath ? 'local-file' : null,
    assetId,
    source,
    remoteUrl,
  }
}

/** True if the key stands for a picture together with its crop and mat, or for a collage. */
export const isFramedArtworkOrCollageKey = (key: string): boolean => key.startsWith('variant:')

/**
 * The variant key describes only the crop and the mat. It is the same for all pictures that are framed alike, so the
 * picture's id, web address or path is added to it. A collage's key needs no addition, because it is made from the
 * collage's pictures. Works of two museums can have the same id, so a second key also names the museum.
 */
function framingKeysOf(artwork: Artwork, variantKey: string): string[] {
  const key = `variant:${variantKey}`
  if (variantKey.startsWith('collage:')) return [key]
  const { original, assetId } = artwork
  const picture = original?.id ?? normalizedOwnOrCatalogueUrlOf(artwork) ?? (assetId || localPathOf(artwork))
  const keys = [picture ? `${key}:${picture}` : key]
  return original && isArtSource(original.source)
    ? [...keys, `${key}:${original.source}:${original.id}`]
    : keys
}

const localPathOf = ({ localPath }: Artwork): string | null =>
  typeof localPath === 'string' && localPath ? localPath : null

/**
 * Some pictures have only the recipe of their crop and mat, for example a piece that a scene sends again. Adds the key
 * that stands for this recipe, and marks the picture as a separate artwork.
 */
function withVariantKey(artwork: Artwork): Artwork {
  const { variantKey, recipe } = artwork
  if (variantKey || !recipe || isCollageRecipe(recipe)) return artwork
  return { ...artwork, variantKey: buildArtworkVariantKey(recipe), trackAsDistinctVariant: true }
}

/**
 * Returns only those fields of an artwork that `artworkKeysOf` needs. The window sends thousands of artworks to the
 * host, and these fields are a tenth of their data.
 */
export function pickFieldsForArtworkKeys(artwork: Artwork): Artwork {
  const { original } = artwork
  const { variantKey, trackAsDistinctVariant } = withVariantKey(artwork)
  const url = ownOrCatalogueUrlOf(artwork)
  const fields: Partial<Artwork> = {
    assetId: artwork.assetId,
    fileHash: artwork.fileHash,
    variantKey,
    trackAsDistinctVariant,
    defaultFraming: artwork.defaultFraming,
    localPath: artwork.localPath,
    source: original?.source ? null : sourceOfOriginal(artwork),
    urls: url ? { full: url } : null,
  }
  return { original, ...Object.fromEntries(Object.entries(fields).filter(([, value]) => Boolean(value))) }
}
