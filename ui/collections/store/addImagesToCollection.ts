import { thunk } from 'easy-peasy'
import type { Artwork } from '../../../shared/artwork'
import { isSameOriginal } from '../../../shared/artwork/sameOriginal'
import { originalFromRecord } from '../../../shared/artwork/artworkRecords'
import type { CollectionState } from '../../../shared/bridge/library'
import { sessionStore } from '../../window/account/sessionStore'
import type { UserCollections } from './userCollections'
import type { AccountCollectionImage } from '../records/accountCollection'
import { userCollectionsApi } from '../userCollectionsApi'
import {
  isOwnPhotoOrRender,
  toCollectionImage,
  toRemoteReferenceIfPlainCopy,
} from '../records/accountImageRecords'
import { isLocalOnlyCollection } from '../records/libraryRecords'
import { isMissingFromAccount, missingFromAccountMessage } from '../records/missingFromAccount'
import { publishErrorMessage } from '../sharing/publishingRules'
import type { UserCollection } from '../userCollection'
import { findCollectionOrThrow } from './findCollectionOrThrow'
import { addPicturesToLibrary } from './libraryRequests'

/**
 * Returns the collection with this id. Throws if the collection doesn't accept all of the `images`. The error says why.
 */
function findCollectionAccepting(
  images: Artwork[],
  collections: UserCollection[],
  id: string,
): UserCollection {
  const collection = findCollectionOrThrow(collections, id)
  if (isMissingFromAccount(collection))
    throw new Error(missingFromAccountMessage(collection, 'add art to it'))
  if (collection.isPublic && images.some(isOwnPhotoOrRender)) {
    throw new Error(publishErrorMessage('local_images_not_publishable'))
  }
  return collection
}

/**
 * Returns the last `count` files that the library has added, as the window's records. These records have ids, by which
 * `syncReproducibleReferences` notices if the user removes a file meanwhile.
 */
function findLastAddedFiles(
  count: number,
  { localArtifacts }: CollectionState,
  collection: UserCollection,
): Artwork[] {
  const ids = new Set<unknown>(localArtifacts.slice(-count).map(({ assetId }) => assetId))
  return collection.localArtifacts.filter(({ assetId }) => ids.has(assetId))
}

export const addImageThunk: UserCollections['addImageThunk'] = thunk(
  async (actions, { collectionId, imageData }, { getState, getStoreState }) => {
    const orientation = getStoreState().orientationMode.value
    const { sessionSignal } = sessionStore
    try {
      const collection = findCollectionAccepting([imageData], getState().collections, collectionId)
      const latest = () => getState().collections.find(({ id }) => id === collectionId) ?? collection
      const isFolder = collection.type === 'local'
      const isFile = Boolean(imageData.localPath)

      if (isFile && (isFolder || isOwnPhotoOrRender(imageData))) {
        const state = await addPicturesToLibrary(collection, orientation, { localInputs: [imageData] })
        await actions.refreshCollectionDesktopState(collectionId)
        // The user may have signed out while the picture was being saved. The next user's account must not get this
        // picture.
        const images = sessionSignal.aborted ? [] : findLastAddedFiles(1, state, latest())
        const linked = await actions.syncReproducibleReferences({ collection: latest(), images })
        if (linked > 0) await actions.refreshCollectionDesktopState(collectionId)
        return true
      }

      const reference = toRemoteReferenceIfPlainCopy(imageData)
      if (isLocalOnlyCollection(collection)) {
        await addPicturesToLibrary(collection, orientation, { remoteImages: [reference] })
        await actions.refreshCollectionDesktopState(collectionId)
        return true
      }

      const row = await userCollectionsApi.addImageToCollection(collectionId, reference)
      const added = toCollectionImage(row, reference)
      actions.addImageToCollection({ collectionId, imageData: added })
      if (isFolder) await addPicturesToLibrary(latest(), orientation, { remoteImages: [added] })
      await actions.refreshCollectionDesktopState(collectionId)
      return added
    } catch (error) {
      console.error('Error adding image to collection:', error)
      throw error
    }
  },
)

export const addImagesBulkThunk: UserCollections['addImagesBulkThunk'] = thunk(
  async (actions, { collectionId, imagesArray }, { getState, getStoreState }) => {
    const orientation = getStoreState().orientationMode.value
    const { sessionSignal } = sessionStore

    const addToAccount = async (images: Artwork[]) => {
      const answer = await userCollectionsApi.addImagesToCollectionBulk(collectionId, images)
      const rows = answer.details?.added_images ?? []
      const added = rows.map((row) => toCollectionImage(row, findImageOfRow(row, images)))
      actions.addImagesToCollection({ collectionId, images: added })
      return { answer, added }
    }

    try {
      const collection = findCollectionAccepting(imagesArray, getState().collections, collectionId)
      const latest = () => getState().collections.find(({ id }) => id === collectionId) ?? collection
      const isLocalOnly = isLocalOnlyCollection(collection)
      const isFolder = collection.type === 'local'
      const localInputs = imagesArray.filter(isOwnPhotoOrRender)
      const references = imagesArray.map(toRemoteReferenceIfPlainCopy).filter((image) => !image.localPath)
      const onAccount = isLocalOnly || references.length === 0 ? null : await addToAccount(references)

      const remoteImages = isLocalOnly ? references : isFolder ? (onAccount?.added ?? []) : []
      const state =
        localInputs.length + remoteImages.length === 0
          ? null
          : await addPicturesToLibrary(latest(), orientation, { localInputs, remoteImages })
      await actions.refreshCollectionDesktopState(collectionId)
      if (state && localInputs.length > 0 && !sessionSignal.aborted) {
        const images = findLastAddedFiles(localInputs.length, state, latest())
        const linked = await actions.syncReproducibleReferences({ collection: latest(), images })
        if (linked > 0) await actions.refreshCollectionDesktopState(collectionId)
      }
      const { added = 0, duplicates = 0, errors = 0 } = onAccount?.answer ?? {}
      const addedToLibraryOnly = localInputs.length + (isLocalOnly ? references.length : 0)
      return { added: added + addedToLibraryOnly, duplicates, errors }
    } catch (error) {
      console.error('Error bulk adding images to collection:', error)
      throw error
    }
  },
)

/** Finds the picture for which the account has created this record. */
function findImageOfRow(row: AccountCollectionImage, images: readonly Artwork[]): Artwork | undefined {
  const added = originalFromRecord(row)
  return images.find(({ id, original }) =>
    isSameOriginal(original ?? { source: null, id: String(id) }, added),
  )
}
