import { thunk } from 'easy-peasy'
import type { Artwork } from '../../../shared/artwork'
import { areFromDifferentCatalogues } from '../../../shared/artwork/sameOriginal'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { mapConcurrently } from '../../../shared/mapConcurrently'
import { hostBridge } from '../../bridge'
import { createSignOutGuard } from '../../window/account/signOutGuard'
import type { UserCollections } from './userCollections'
import { userCollectionsApi } from '../userCollectionsApi'
import type { AccountCollectionImage } from '../records/accountCollection'
import { toCollectionImage, toReproducibleReference } from '../records/accountImageRecords'
import { isLocalOnlyCollection } from '../records/libraryRecords'
import type { UserCollection } from '../userCollection'
import { identifyingFieldsOfRow } from './reconcileWithAccount'

const thumbnailSize = 480

/** The key of a rendered picture. Different crops or mats of the same picture have different keys. */
const variantOf = (variantKey: string | null | undefined, id: Artwork['id']) => `${variantKey || ''}\n${id}`
const variantOfReference = ({ variantKey, id }: Artwork) => variantOf(variantKey, id)

/**
 * Returns a function that says whether the collection on the account already has a picture with the same crop and mat.
 */
function createRenderCheck(collection: UserCollection) {
  const rows = new Map<string, Artwork[]>()
  for (const row of collection.remoteImages) {
    const variant = variantOf(row.variantKey, row.original?.id)
    rows.set(variant, [...(rows.get(variant) ?? []), row])
  }
  return (image: Artwork, id: Artwork['id']) =>
    (rows.get(variantOf(image.variantKey, id)) ?? []).some(
      (row) => !areFromDifferentCatalogues(row.original, image.original),
    )
}

/**
 * Sends the recipes of framed pictures and collages to the account, so that other devices can show them too. If that
 * fails, it only logs the error, because the pictures are safe in the library.
 */
export const syncReproducibleReferences: UserCollections['syncReproducibleReferences'] = thunk(
  async (actions, { collection, images }, { getState }) => {
    if (isLocalOnlyCollection(collection) || !collection.userId) return 0
    const isKnown = createRenderCheck(collection)
    const wanted = images
      .map((image) => ({ image, reference: toReproducibleReference(image) }))
      .filter((one): one is Rendered => one.reference !== null)
      .filter(({ reference }) => !isKnown(reference, reference.id))
    if (wanted.length === 0) return 0

    const unlessSignedOut = createSignOutGuard()
    /**
     * Whether the user has removed the picture since the upload began. False for new pictures, which have no `assetId`
     * yet.
     */
    const isRemoved = ({ image: { assetId } }: Rendered) => {
      const files = getState().collections.find(({ id }) => id === collection.id)?.localArtifacts ?? []
      return Boolean(assetId) && !files.some((file) => file.assetId === assetId)
    }
    try {
      const made = await mapConcurrently(4, wanted, async ({ image, reference }) => ({
        image,
        reference: await withUploadedThumbnail({ image, reference }, unlessSignedOut),
      }))
      const sent = made.filter((one) => canBeShownElsewhere(one.reference) && !isRemoved(one))
      if (sent.length === 0) return 0
      const rows = await unlessSignedOut(addRows(collection.id, sent))
      // The user has removed some pictures while their recipes were being sent. Deletes these pictures from the
      // account, too.
      for (const { reference } of sent.filter(isRemoved)) {
        const variant = variantOfReference(reference)
        const row = rows.get(variant)
        if (row)
          await unlessSignedOut(userCollectionsApi.removeImageFromCollection(collection.id, String(row.id)))
        rows.delete(variant)
      }
      if (rows.size === 0) return wanted.length
      const byVariant = new Map(sent.map(({ reference }) => [variantOfReference(reference), reference]))
      const added = [...rows].map(([variant, row]) => toCollectionImage(row, byVariant.get(variant)))
      actions.addImagesToCollection({ collectionId: collection.id, images: added })
      await linkFilesToRows(collection.id, wanted, rows)
      return wanted.length
    } catch (error) {
      console.error('[UserCollections] Saved locally, but could not record reference rows for sync:', error)
      return 0
    }
  },
)

interface Rendered {
  image: Artwork
  reference: Artwork
}

/** Whether other devices can show the picture. A collage needs an uploaded thumbnail for that. */
const canBeShownElsewhere = ({ recipe, urls }: Artwork) => !isCollageRecipe(recipe) || Boolean(urls?.full)

type RowsByVariant = Map<string, AccountCollectionImage>

/** Adds pictures to a collection on the account. Returns the account's new records, with the keys of `variantOf`. */
async function addRows(collectionId: string, pictures: Rendered[]): Promise<RowsByVariant> {
  const references = pictures.map(({ reference }) => reference)
  const { details } = await userCollectionsApi.addImagesToCollectionBulk(collectionId, references)
  return new Map((details?.added_images ?? []).map((row) => [variantOf(row.variant_key, row.image_id), row]))
}

/**
 * Tells the library which file belongs to which of the account's records. If the record is missing later, another
 * device has removed the picture, and the file is deleted.
 */
async function linkFilesToRows(collectionId: string, files: Rendered[], rows: RowsByVariant): Promise<void> {
  const syncedAt = new Date().toISOString()
  const syncedArtifacts = files.flatMap(({ image, reference }) => {
    const row = rows.get(variantOfReference(reference))
    return row ? { assetId: image.assetId, ...identifyingFieldsOfRow(toCollectionImage(row)), syncedAt } : []
  })
  await hostBridge.collections.reconcileServerArtifacts({ collectionId, syncedArtifacts })
}

async function withUploadedThumbnail(
  { image, reference }: Rendered,
  unlessSignedOut: ReturnType<typeof createSignOutGuard>,
): Promise<Artwork> {
  const { variantKey, source = null, id = null } = reference
  if (!image.localPath || !variantKey) return reference
  const imageBase64 = await unlessSignedOut(
    hostBridge.image.createThumbnail(image.localPath, thumbnailSize).catch((error: unknown) => {
      console.error('[UserCollections] Could not build variant thumbnail:', error)
      return null
    }),
  )
  const url =
    imageBase64 &&
    (await unlessSignedOut(
      userCollectionsApi.uploadVariantThumbnail({ imageBase64, source, imageId: id, variantKey }),
    ))
  if (!url) return reference
  const urls = isCollageRecipe(reference.recipe)
    ? { thumb: url, regular: url, full: url }
    : { ...reference.urls, thumb: url }
  return { ...reference, urls }
}
