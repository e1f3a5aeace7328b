import type { Artwork } from '../../../shared/artwork'
import { hasOnlineOriginal } from '../../../shared/artwork/artworkReaders'
import { toLowerCaseSourceName } from '../../../shared/artwork/artworkRecords'
import { isCollageRecipe, toPortableCollageRecipe } from '../../../shared/collageLayouts'
import type { AccountCollectionImage } from './accountCollection'

type Fallback = Artwork | null | undefined

/**
 * Converts the account's record of a picture into an artwork. Missing fields are taken from `fallback`, the artwork
 * that the window has sent to the account.
 */
export function toCollectionImage(row: AccountCollectionImage, fallback?: Fallback): Artwork {
  const metadata = row.image_metadata
  const id = row.image_id || row.remoteImageId || fallback?.original?.id || fallback?.id || row.id || null
  const source =
    row.image_source ||
    row.remoteImageSource ||
    metadata?.source ||
    fallback?.original?.source ||
    fallback?.source ||
    null
  const username = metadata?.username ?? fallback?.username
  return {
    id: row.id,
    title: metadata?.title ?? fallback?.title,
    metadata: { artist_name: metadata?.artist_name ?? username },
    original: id ? { source: toLowerCaseSourceName(source), id: String(id) } : null,
    source,
    urls: metadata?.urls ??
      fallback?.urls ?? { full: row.image_url, regular: row.image_url, thumb: row.thumbnail_url },
    username,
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
  const { original, originalRemoteEntry: entry, recipe, variantKey = null } = image
  if (!original || !entry || !recipe) return null
  if (isCollageRecipe(recipe)) {
    const portable = toPortableCollageRecipe(recipe)
    if (!portable || !variantKey) return null
    const source = 'collage'
    return {
      id: variantKey,
      original: { source, id: variantKey },
      source,
      title: image.title ?? null,
      urls: {},
      recipe: portable,
      variantKey,
    }
  }
  if (!hasOnlineOriginal(image)) return null
  const { id, source } = original
  return { ...entry, id, original, source, urls: { ...entry.urls }, recipe, variantKey }
}

const isRender = ({ processingMode }: Artwork) =>
  ['crop', 'custom-mat', 'collage'].includes(processingMode ?? '')

/**
 * Whether a file is an unchanged copy of a picture from a catalogue, so that nothing would be lost without the file.
 */
export function isPlainRemoteCopy(image: Artwork): boolean {
  return Boolean(image.localPath) && !isRender(image) && hasOnlineOriginal(image)
}

/** Whether the picture is a file on this computer and not just an unchanged copy from a catalogue. */
export const isOwnPhotoOrRender = (image: Artwork): boolean =>
  Boolean(image.localPath) && !isPlainRemoteCopy(image)

/**
 * For an unchanged copy of a picture from a catalogue, returns the catalogue's record. Returns all other pictures
 * unchanged.
 */
export function toRemoteReferenceIfPlainCopy(image: Artwork): Artwork {
  if (!isPlainRemoteCopy(image)) return image
  const { original, originalRemoteEntry: entry } = image
  return {
    ...image,
    id: original!.id,
    source: original!.source,
    localPath: null,
    // The title of a copy may only be the name of its file.
    title: entry ? entry.title : image.title,
    metadata: entry?.metadata ?? image.metadata,
    urls: entry?.urls ?? image.urls,
    username: entry?.username ?? image.username,
    profile_image: entry?.profile_image ?? image.profile_image,
    quality: entry?.quality ?? image.quality,
  }
}
