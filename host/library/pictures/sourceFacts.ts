import type { Artwork } from '../../../shared/artwork'
import { idAsText, hasOnlineOriginal } from '../../../shared/artwork/artworkReaders'
import type { StoredRemoteEntry } from '../../../shared/artwork/artworkRecords'
import type { LocalArtifact } from '../../../shared/bridge/library'
import { computeFileHash } from '../../storage/fileHash'

type SourceKind = LocalArtifact['sourceKind']

/** What a library file stores about the picture from which it was made. */
export type SourceFacts = Pick<
  LocalArtifact,
  | 'variantKey'
  | 'recipe'
  | 'trackAsDistinctVariant'
  | 'processingMode'
  | 'pictureArea'
  | 'photoHash'
  | 'sourceImageId'
  | 'title'
  | 'source'
  | 'originalRemoteEntry'
>

/** The id of the original picture. For a photo that has none yet, this is the id that the window uses for it. */
export const getSourceImageId = ({ original, id }: Artwork): string | null => original?.id ?? idAsText(id)

export const sourceFactsOf = (image: Artwork, sourceKind: SourceKind, fileName: string): SourceFacts => ({
  variantKey: image.variantKey || null,
  recipe: image.recipe || null,
  trackAsDistinctVariant: Boolean(image.trackAsDistinctVariant),
  processingMode: image.processingMode || null,
  ...(image.pictureArea && { pictureArea: image.pictureArea }),
  ...(image.photoHash && { photoHash: image.photoHash }),
  sourceImageId: getSourceImageId(image),
  title: image.title || image.username || fileName,
  source: image.original?.source || image.source || sourceKind,
  originalRemoteEntry: sourceKind === 'remote' || hasOnlineOriginal(image) ? toRemoteEntry(image) : null,
})

/** Adds the hash of an imported photo to its record. Does nothing for other pictures, and if the photo is gone. */
export async function withHashOfImportedPhoto(image: Artwork): Promise<Artwork> {
  if (!image.localPath || image.assetId || image.original) return image
  return { ...image, photoHash: await computeFileHash(image.localPath).catch(() => null) }
}

function toRemoteEntry(image: Artwork): StoredRemoteEntry {
  const id = getSourceImageId(image)
  const source = image.original?.source || image.source || null
  const { urls = null, username = null, profile_image = null, quality = null } = image
  const known = image.originalRemoteEntry ?? { urls, username, profile_image, quality }
  return { ...known, id, image_id: id, source, source_name: source }
}
