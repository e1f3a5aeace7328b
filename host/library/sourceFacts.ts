import type { Artwork, RemoteEntry } from '../../shared/artwork'
import { idAsText } from '../../shared/artworkReaders'
import type { LocalArtifact } from '../../shared/bridge/library'

type SourceKind = LocalArtifact['sourceKind']

/** What a library file stores about the picture from which it was made. */
export type SourceFacts = Pick<
  LocalArtifact,
  | 'variantKey'
  | 'recipe'
  | 'trackAsDistinctVariant'
  | 'processingMode'
  | 'pictureArea'
  | 'sourceImageId'
  | 'title'
  | 'source'
  | 'originalRemoteEntry'
>

/** The picture's id in its catalogue. For a photo on this computer, this is the id that the window uses for it. */
export const getSourceImageId = ({ remoteImageId, image_id, id }: Artwork): string | null =>
  idAsText(remoteImageId || image_id || id)

export const describeSource = (image: Artwork, sourceKind: SourceKind, fileName: string): SourceFacts => ({
  variantKey: image.variantKey || null,
  recipe: image.recipe || null,
  trackAsDistinctVariant: Boolean(image.trackAsDistinctVariant),
  processingMode: image.processingMode || null,
  ...(image.pictureArea && { pictureArea: image.pictureArea }),
  sourceImageId: getSourceImageId(image),
  title: image.title || image.username || fileName,
  source: image.remoteImageSource || image.originalRemoteEntry?.source || image.source || sourceKind,
  originalRemoteEntry: image.originalRemoteEntry || toRemoteEntry(image, sourceKind),
})

function toRemoteEntry(image: Artwork, sourceKind: SourceKind): RemoteEntry | null {
  if (sourceKind !== 'remote' && !image.remoteImageId && !image.image_id) return null
  const id = getSourceImageId(image)
  const source = image.remoteImageSource || image.source || image.source_name || null
  return {
    id,
    image_id: id,
    source,
    source_name: source,
    urls: image.urls ?? null,
    username: image.username ?? null,
    profile_image: image.profile_image ?? null,
    quality: image.quality ?? null,
  }
}
