import type { Artwork } from '../../../shared/artwork'
import { isPlainRemoteCopy, toRemoteReferenceIfPlainCopy } from '../records/accountImageRecords'

/**
 * Prepares a picture for `addImageThunk`: keeps only what a collection stores. A picture that comes from another
 * collection gets back the id that it has in its catalogue. For an unchanged copy of a picture from a catalogue,
 * returns the catalogue's record.
 */
export function toCollectionImageData(item: Artwork): Artwork {
  if (isPlainRemoteCopy(item)) return catalogueReference(item)
  const { localPath, original, originalRemoteEntry } = item
  return {
    // The account stores an id as it is sent, so an id that is a number must stay a number.
    id: localPath || !original || original.id === String(item.id) ? item.id : original.id,
    original,
    source: item.source || null,
    localPath: localPath || null,
    processingMode: item.processingMode ?? null,
    pictureArea: item.pictureArea ?? null,
    photoHash: item.photoHash ?? null,
    recipe: item.recipe ?? null,
    variantKey: item.variantKey ?? null,
    trackAsDistinctVariant: item.trackAsDistinctVariant === true,
    title: item.title || item.metadata?.title || null,
    metadata: item.metadata,
    user: item.user,
    originalRemoteEntry: originalRemoteEntry ?? null,
    urls: { ...item.urls },
    username: item.username,
    profile_image: item.profile_image,
    quality: item.quality,
  }
}

function catalogueReference(item: Artwork): Artwork {
  const { id, original, source, localPath, title, metadata, urls, username, profile_image, quality } =
    toRemoteReferenceIfPlainCopy(item)
  return { id, original, source, localPath, title, metadata, urls, username, profile_image, quality }
}
