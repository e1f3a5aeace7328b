import type { Artwork } from '../../shared/artwork'
import { isCollageRecipe, toPortableCollageRecipe } from '../../shared/collageLayouts'
import type { AccountCollectionImage } from './accountCollection'
import { isLocalSource } from './libraryRecords'

type Fallback = Artwork | null | undefined

/**
 * Converts the account's record of a picture into an artwork. Missing fields are taken from `fallback`, the artwork
 * that the window has sent to the account.
 */
export function toCollectionImage(row: AccountCollectionImage, fallback?: Fallback): Artwork {
  const metadata = row.image_metadata
  const catalogueId =
    row.image_id ||
    row.remoteImageId ||
    fallback?.image_id ||
    fallback?.remoteImageId ||
    fallback?.id ||
    row.id ||
    null
  const source =
    row.image_source ||
    row.remoteImageSource ||
    metadata?.source ||
    fallback?.remoteImageSource ||
    fallback?.source ||
    fallback?.source_name ||
    null
  return {
    id: row.id,
    image_id: catalogueId,
    remoteImageId: catalogueId ? String(catalogueId) : null,
    source,
    source_name: source,
    remoteImageSource: source,
    remoteImageKey: catalogueId ? `${source || 'remote'}:${catalogueId}` : null,
    urls: metadata?.urls ??
      fallback?.urls ?? { full: row.image_url, regular: row.image_url, thumb: row.thumbnail_url },
    username: metadata?.username ?? fallback?.username,
    profile_image: metadata?.profile_image ?? fallback?.profile_image,
    quality: metadata?.quality ?? fallback?.quality,
    recipe: metadata?.recipe ?? fallback?.recipe ?? null,
    variantKey: row.variant_key || fallback?.variantKey || null,
  }
}

/**
 * Makes a record from which other devices can render the picture themselves, so that no file has to be uploaded.
 * Returns null if that is impossible: for the user's own photos, for collages with such a photo, and for files without
 * a recipe.
 */
export function toReproducibleReference(image: Artwork): Artwork | null {
  const { originalRemoteEntry: entry, recipe, variantKey = null } = image
  const remoteId = image.remoteImageId || entry?.image_id || entry?.id
  if (!entry || !remoteId || !recipe) return null
  if (isCollageRecipe(recipe)) {
    const portable = toPortableCollageRecipe(recipe)
    if (!portable || !variantKey) return null
    return {
      id: variantKey,
      image_id: variantKey,
      source: 'collage',
      title: image.title ?? null,
      urls: {},
      recipe: portable,
      variantKey,
    }
  }
  const source = image.remoteImageSource || entry.source || entry.source_name || null
  // The library also makes an entry for the user's own photo if the photo is copied from one collection to another.
  if (source === 'local') return null
  return {
    ...entry,
    id: remoteId,
    image_id: remoteId,
    source,
    urls: { ...entry.urls },
    recipe,
    variantKey,
  }
}

const isRender = ({ processingMode }: Artwork) =>
  ['crop', 'custom-mat', 'collage'].includes(processingMode ?? '')

/**
 * Whether a file is an unchanged copy of a picture from a catalogue, so that nothing would be lost without the file.
 */
export function isPlainRemoteCopy(image: Artwork): boolean {
  if (!image.isLocal || !image.localPath || image.preserveLocalAsset || isRender(image)) return false
  const entry = image.originalRemoteEntry
  if (entry) return !isLocalSource(entry.source || entry.source_name)
  const source = image.remoteImageSource || image.source
  return Boolean(image.remoteImageId) && !isLocalSource(source)
}

/** Whether the picture is a file on this computer and not just an unchanged copy from a catalogue. */
export const isOwnPhotoOrRender = (image: Artwork): boolean =>
  Boolean(image.isLocal && image.localPath) && !isPlainRemoteCopy(image)

/**
 * For an unchanged copy of a picture from a catalogue, returns the catalogue's record. Returns all other pictures
 * unchanged.
 */
export function toRemoteReferenceIfPlainCopy(image: Artwork): Artwork {
  if (!isPlainRemoteCopy(image)) return image
  const entry = image.originalRemoteEntry
  const id = image.remoteImageId || entry?.image_id || entry?.id || image.image_id || image.id
  const source =
    image.remoteImageSource || entry?.source || entry?.source_name || image.source || image.source_name
  return {
    ...image,
    id,
    image_id: id,
    source,
    isLocal: false,
    localPath: null,
    urls: entry?.urls ?? image.urls,
    username: entry?.username ?? image.username,
    profile_image: entry?.profile_image ?? image.profile_image,
    quality: entry?.quality ?? image.quality,
  }
}
