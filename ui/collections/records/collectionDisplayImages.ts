import type { Artwork } from '../../../shared/artwork'
import { isOriginalOnlyOnThisComputer } from '../../../shared/artwork/isOriginalOnlyOnThisComputer'
import { isSameOriginal } from '../../../shared/artwork/sameOriginal'
import { AccountRowMatcher } from '../../../shared/artwork/accountRowMatcher'
import { thumbnailSrc } from '../../window/imageUrls'
import { isLocalOnlyCollection } from './libraryRecords'
import type { UserCollection } from '../userCollection'

type Collection = Partial<UserCollection> | null | undefined

/** Caches the pictures of each collection. A collection that changes gets a new object, so the cache is never stale. */
const shown = new WeakMap<object, Artwork[]>()

/**
 * The pictures that a collection shows, and that a sync sends to a TV: first its files on this computer, then the
 * pictures on the account that have no file here.
 */
export function getCollectionDisplayImages(collection: Collection): Artwork[] {
  if (typeof collection !== 'object' || collection === null) return []
  const known = shown.get(collection)
  if (known) return known
  const images = computeDisplayImages(collection)
  shown.set(collection, images)
  return images
}

function computeDisplayImages(collection: Partial<UserCollection>): Artwork[] {
  const files = collection.localArtifacts ?? []
  if (isLocalOnlyCollection(collection) || collection.isSystemCollection) return files
  const rows = collection.remoteImages ?? []
  if (files.length === 0) return rows

  const accountRows = new AccountRowMatcher(rows)
  const hidden = new Set<Artwork>()
  const missing = new Set(collection.missingFiles)
  const shownFiles = files.flatMap((file) => {
    const own = accountRows.findAll(file)
    // If a file is missing, the account's picture is shown instead.
    if (own.length > 0 && missing.has(String(file.assetId))) return []
    for (const row of own) hidden.add(row)
    return { ...file, isDesktopOnly: own.length === 0 && isOriginalOnlyOnThisComputer(file) }
  })
  return [...shownFiles, ...rows.filter((row) => !hidden.has(row))]
}

/**
 * How many of the shown pictures are files that can't be found at the moment. If the account also has the picture, it
 * is shown instead and doesn't count.
 */
export function countMissingPictures(collection: UserCollection): number {
  const missing = new Set(collection.missingFiles)
  if (missing.size === 0) return 0
  return getCollectionDisplayImages(collection).filter(({ assetId }) => missing.has(String(assetId))).length
}

/** Whether a picture exists only on this computer. Such pictures can't be published. */
export function isDesktopOnlyImage(image: Artwork | null | undefined): boolean {
  if (typeof image !== 'object' || image === null) return false
  if (typeof image.isDesktopOnly === 'boolean') return image.isDesktopOnly
  return Boolean(image.localPath) && isOriginalOnlyOnThisComputer(image)
}

export const getCollectionDisplayImageCount = (collection: Collection): number =>
  getCollectionDisplayImages(collection).length

export const collectionHasDesktopOnlyImages = (collection: Collection): boolean =>
  getCollectionDisplayImages(collection).some(isDesktopOnlyImage)

/** Returns the URL of the thumbnail of a collection's cover, or null. */
export function getCollectionCoverThumbnail(collection: Collection): string | null {
  const images = collection?.remoteImages?.length
    ? collection.remoteImages
    : (collection?.localArtifacts ?? [])
  const chosen = images.find(({ original }) => isSameOriginal(original, collection?.coverImage))
  return thumbnailSrc(chosen ?? images[0] ?? {})
}
