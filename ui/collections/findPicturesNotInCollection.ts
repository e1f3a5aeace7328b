import type { Artwork } from '../../shared/artwork'
import { isSameOriginal } from '../../shared/artwork/sameOriginal'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { hasOnlyLargestCentredCrop } from '../../shared/frameMatting'
import { hostBridge } from '../bridge'
import { isOwnPhotoOrRender } from './records/accountImageRecords'
import type { UserCollection } from './userCollection'

/**
 * Returns the saved pictures that a collection doesn't have yet. With `ignoresOrientation`, a photo isn't missing if
 * the collection has it in the other orientation. Photos whose file in the library can't be read count as missing.
 */
export async function findPicturesNotInCollection(
  collection: UserCollection,
  saved: readonly Artwork[],
  ignoresOrientation: boolean,
): Promise<Artwork[]> {
  const arePresent = await Promise.all(
    saved.map(
      async (picture) =>
        hasCataloguePictureWithSameFraming(collection, picture) ||
        (await hasFileWithSameContent(collection, picture)) ||
        (ignoresOrientation && (await hasTurnedVersion(collection, picture))),
    ),
  )
  return saved.filter((_, index) => !arePresent[index])
}

/**
 * Leaves out pictures that the collection already has, but that the account wouldn't recognise as duplicates: photos,
 * framed pictures, and catalogue pictures that were only cropped to fill a TV's screen when they were saved. Call this
 * before adding pictures to a collection.
 */
export async function withoutPicturesOnlyWindowRecognises(
  items: readonly Artwork[],
  collection: UserCollection,
): Promise<Artwork[]> {
  const files = items.filter(isOwnPhotoOrRender)
  const missing = await findPicturesNotInCollection(collection, files, false)
  const fitted = {
    ...collection,
    remoteImages: collection.remoteImages.filter(({ variantKey }) => variantKey),
  }
  return items.filter((item) =>
    files.includes(item) ? missing.includes(item) : !hasCataloguePictureWithSameFraming(fitted, item),
  )
}

/**
 * Whether the collection has the same picture with the same crop and mat. A crop that only makes a picture fill a TV's
 * screen counts as no crop.
 */
function hasCataloguePictureWithSameFraming(collection: UserCollection, picture: Artwork): boolean {
  return [...collection.remoteImages, ...collection.localArtifacts].some(
    (one) => isSameOriginal(one.original, picture.original) && framingOf(one) === framingOf(picture),
  )
}

const framingOf = ({ recipe, variantKey }: Artwork) =>
  recipe && !isCollageRecipe(recipe) && hasOnlyLargestCentredCrop(recipe) ? '' : variantKey || ''

/**
 * Whether the collection has a readable file with the same content. The user's own photos have no catalogue id by which
 * they could be recognised.
 */
async function hasFileWithSameContent(
  { localArtifacts }: UserCollection,
  { fileHash }: Artwork,
): Promise<boolean> {
  const file = fileHash && localArtifacts.find((one) => one.fileHash === fileHash)
  return Boolean(file && (await isUpright(file)) !== null)
}

/** Whether the collection has a readable file of the same photo that was made for a TV with the other orientation. */
async function hasTurnedVersion({ localArtifacts }: UserCollection, picture: Artwork): Promise<boolean> {
  const { photoHash } = picture
  const versions = photoHash ? localArtifacts.filter((one) => one.photoHash === photoHash) : []
  if (versions.length === 0) return false
  const [own, ...others] = await Promise.all([picture, ...versions].map(isUpright))
  return own !== null && others.includes(!own)
}

/** Whether a picture's file is taller than wide. Null if the file can't be read. */
const isUpright = ({ localPath }: Artwork): Promise<boolean | null> =>
  hostBridge.image.getDimensions(localPath!).then(
    ({ width, height }) => height > width,
    () => null,
  )
