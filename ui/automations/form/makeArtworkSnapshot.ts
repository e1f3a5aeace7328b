import type { Artwork } from '../../../shared/artwork'
import type { ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import { hasFileOrAddress } from '../../../shared/automations/automationPictures'
import type { ArtworkSnapshot } from '../../../shared/bridge/automations'
import { isCollageRecipe, isPortableCollageRecipe } from '../../../shared/collageLayouts'
import { getCollectionDisplayImages } from '../../collections/records/collectionDisplayImages'
import type { UserCollection } from '../../collections/userCollection'

type Id = string | number | null | undefined

const firstPresentOrNull = <T>(...values: (T | null | undefined | '')[]): T | null =>
  (values.find(Boolean) as T | undefined) ?? null
const firstId = (...values: Id[]): string | null => {
  const id = firstPresentOrNull(...values)
  return id === null ? null : String(id)
}

const urlsOf = ({ urls }: Artwork): ArtworkSnapshot['urls'] =>
  urls
    ? {
        raw: urls.raw || null,
        full: urls.full || null,
        regular: urls.regular || null,
        thumb: urls.thumb || null,
      }
    : null

/** What an automation stores about a picture, so that it can send the picture later. */
export function makeArtworkSnapshot(
  image: Artwork & Partial<Pick<ArtworkSnapshot, 'collectionId' | 'collectionName'>>,
  collection?: Pick<UserCollection, 'id' | 'name'> | null,
): ArtworkSnapshot {
  const { sourceItemId, original, id } = image
  const itemKey = firstId(sourceItemId, original?.id, id)
  const source = firstPresentOrNull(image.source, original?.source)
  return {
    kind: image.localPath ? 'local' : 'remote',
    id: firstId(id, itemKey),
    title: firstPresentOrNull(image.title),
    collectionId: firstId(collection?.id, image.collectionId),
    collectionName: firstPresentOrNull(collection?.name, image.collectionName),
    source: source ?? 'remote',
    sourceItemId: itemKey,
    sourceImageId: firstId(original?.id, itemKey),
    remoteImageId: firstId(original?.id, itemKey),
    remoteImageSource: firstPresentOrNull(original?.source, image.source),
    username: firstPresentOrNull(image.username),
    urls: urlsOf(image),
    full_url: null,
    url: null,
    assetId: firstId(image.assetId),
    localPath: firstPresentOrNull(image.localPath),
    ...(image.pictureArea && { pictureArea: image.pictureArea }),
    // These fields mark an edited picture, such as a crop or a collage. Without them, the picture would be treated as
    // the original artwork.
    ...(image.variantKey && {
      variantKey: image.variantKey,
      trackAsDistinctVariant: Boolean(image.trackAsDistinctVariant),
    }),
    // The account has only a thumbnail of a collage, so other computers draw the collage again from its recipe. This
    // computer does so for TVs of the other orientation.
    ...(isCollageRecipe(image.recipe) &&
      (Boolean(image.localPath) || isPortableCollageRecipe(image.recipe)) && { recipe: image.recipe }),
  }
}

/**
 * The pictures of the given collections, as automations store them. Leaves out pictures that have neither a file nor an
 * address, because they can't be sent.
 */
export const artworkSnapshotsOfCollections = (collections: readonly UserCollection[]): ArtworkSnapshot[] =>
  collections.flatMap((collection) =>
    getCollectionDisplayImages(collection)
      .map((image) => makeArtworkSnapshot(image, collection))
      .filter(hasFileOrAddress),
  )

/**
 * Makes the record that a sync step stores for a picture of the account. The picture's id is in several fields, because
 * earlier versions of Orvella look for it there.
 */
export function makeSyncStepPictureRecord(image: Artwork): ArtworkRecord {
  const { original, urls } = image
  const id = original?.id ?? null
  const source = firstPresentOrNull(image.source, original?.source) ?? 'remote'
  return {
    id: firstPresentOrNull(image.id, id),
    source,
    provider: source,
    remoteImageSource: firstPresentOrNull(original?.source, image.source),
    sourceItemId: id,
    sourceImageId: id,
    image_id: id,
    imageId: id,
    originalImageId: id,
    remoteImageId: id,
    variantKey: firstPresentOrNull(image.variantKey),
    recipe: image.recipe && typeof image.recipe === 'object' ? image.recipe : null,
    urls: urlsOf(image),
    full_url: firstPresentOrNull(urls?.full, urls?.regular),
    url: firstPresentOrNull(urls?.regular, urls?.full),
    username: firstPresentOrNull(image.username),
    title: firstPresentOrNull(image.title),
  }
}
