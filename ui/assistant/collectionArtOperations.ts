import type { Artwork } from '../../shared/artwork'
import { tileUrlOf } from '../../shared/artwork/artworkReaders'
import { SerialQueue } from '../../shared/serialQueue'
import { hostBridge } from '../bridge'
import { toCollectionImageData } from '../collections/adding/toCollectionImageData'
import { findPicturesNotInCollection } from '../collections/findPicturesNotInCollection'
import { getCollectionDisplayImages } from '../collections/records/collectionDisplayImages'
import type { UserCollection } from '../collections/userCollection'
import { appStore } from '../appStore'
import { assistantErrorText, withFailureExplained } from './assistantErrorText'
import type { Operations } from '../shell/hostRequests'
import { findCollectionForAssistant } from './loadedUserData'
import {
  assertFullyLoaded,
  assertNotMissingFromAccount,
  incompleteFieldIfNotLoaded,
} from './collectionChecks'

const THUMBNAIL_EDGE = 480

const collectionActions = () => appStore.getActions().userCollections

const artworkImageUrl = ({ urls }: Artwork) => urls?.full || urls?.regular || null
export const artworkTitle = ({ title, metadata }: Artwork) => title || metadata?.title || null
export const artworkCredit = ({ username, metadata }: Artwork) =>
  username || metadata?.username || metadata?.artist_name || null

const describeArtwork = (artwork: Artwork) => ({
  artwork_id: String(artwork.id),
  title: artworkTitle(artwork),
  credit: artworkCredit(artwork),
  thumbnail: tileUrlOf(artwork),
})

const artworksById = (collection: UserCollection) =>
  new Map(getCollectionDisplayImages(collection).map((artwork) => [String(artwork.id), artwork]))

const textsIn = (value: unknown): string[] => (Array.isArray(value) ? value.map(String) : [])

/**
 * The time in the last id that `newFileId` has returned. If two files are added in the same millisecond, the second id
 * gets a later time, so that each id is unique.
 */
let lastFileAt = 0
const newFileId = () => `local-${(lastFileAt = Math.max(Date.now(), lastFileAt + 1))}`

/**
 * The catalogue pictures that AI apps have removed from collections, by id. If the user changes their mind, an AI app
 * can add them again.
 */
const removedArt = new Map<string, Artwork>()

async function findArtwork({ collectionId, artworkId }: Record<string, unknown>): Promise<Artwork> {
  const collection = await findCollectionForAssistant(collectionId)
  const id = String(artworkId)
  const artwork = artworksById(collection).get(id) ?? removedArt.get(id)
  if (!artwork) throw new Error(`This artwork isn't in "${collection.name}" any more.`)
  return artwork
}

/**
 * Adds one picture at a time, so that each call sees what earlier calls have added. AI apps call tools in parallel, and
 * repeat a call whose answer takes too long.
 */
const additions = new SerialQueue()

/** Adds a picture to a collection, unless the collection has it already. `imageOf` returns the record to add. */
const addIfMissing = (
  collectionId: unknown,
  artwork: Artwork,
  imageOf: (artwork: Artwork) => Artwork | Promise<Artwork>,
) =>
  additions.run(async () => {
    const collection = await findCollectionForAssistant(collectionId)
    assertNotMissingFromAccount(collection, 'add art to it')
    const { id, name } = collection
    const missing = await findPicturesNotInCollection(collection, [artwork], false)
    if (missing.length === 0) return { added: false, already_in_collection: true, collection: name }
    const add = async () =>
      collectionActions().addImageThunk({ collectionId: id, imageData: await imageOf(artwork) })
    await withFailureExplained(`Couldn't add it to "${name}"`, add())
    return { added: true, collection: name }
  })

/** Works with the pictures in the user's collections, through the same store actions as the window's screens. */
export const collectionArtOperations: Operations = {
  async getCollectionArt({ collectionId, limit, skip }) {
    const collection = await findCollectionForAssistant(collectionId)
    const artworks = getCollectionDisplayImages(collection)
    if (artworks.length === 0) assertFullyLoaded(collection)
    const count = Math.min(Math.max(Math.floor(Number(limit)) || 24, 1), 100)
    const start = Math.max(Math.floor(Number(skip)) || 0, 0)
    return {
      collection_id: collection.id,
      name: collection.name,
      total: artworks.length,
      ...incompleteFieldIfNotLoaded(collection),
      artworks: artworks.slice(start, start + count).map((artwork) => ({
        ...describeArtwork(artwork),
        source: artwork.source || null,
        image_url: artworkImageUrl(artwork),
      })),
    }
  },

  /** Returns the current record of a picture in a collection, so that the host can send the picture to a TV. */
  getArtwork: (ids) => findArtwork(ids),

  /**
   * Adds a picture to a collection: the catalogue picture `imageData`, or a copy of `copyOf`, a picture in one of the
   * user's collections.
   */
  async addArt({ collectionId, imageData, copyOf }) {
    return copyOf
      ? addIfMissing(
          collectionId,
          await findArtwork(copyOf as Record<string, unknown>),
          toCollectionImageData,
        )
      : addIfMissing(collectionId, imageData as Artwork, (image) => image)
  },

  /** Adds a file of this computer to a collection. `fileHash` is the SHA-256 of the file. */
  async addLocalArt({ collectionId, path, fileHash, title }) {
    const localPath = String(path)
    const photo = { original: null, fileHash: String(fileHash) }
    const answer = await addIfMissing(collectionId, photo, async () => {
      const [{ width, height }, small] = await Promise.all([
        hostBridge.image.getDimensions(localPath),
        hostBridge.image.createThumbnail(localPath, THUMBNAIL_EDGE),
      ])
      const thumbnail = small ? `data:image/jpeg;base64,${small}` : null
      return {
        id: newFileId(),
        original: null,
        localPath,
        width,
        height,
        title: String(title ?? '') || 'Untitled',
        urls: { regular: thumbnail, thumb: thumbnail },
      }
    })
    return { ...answer, ...(answer.added && { kept_on_this_computer: true }) }
  },

  async describeArt({ collectionId, artworkIds }) {
    const collection = await findCollectionForAssistant(collectionId)
    const art = artworksById(collection)
    const ids = textsIn(artworkIds)
    return {
      name: collection.name,
      artworks: ids.flatMap((id) => (art.has(id) ? [describeArtwork(art.get(id)!)] : [])),
      not_found: ids.filter((id) => !art.has(id)),
    }
  },

  async removeArt({ collectionId, artworkIds }) {
    const collection = await findCollectionForAssistant(collectionId)
    const art = artworksById(collection)
    const ids = [...new Set(textsIn(artworkIds))]
    const images = ids.flatMap((id) => art.get(id) ?? [])
    const failures = await collectionActions().removeImages({ collectionId: collection.id, images })
    for (const image of images) {
      if (!image.assetId && !failures.has(image)) removedArt.set(String(image.id), image)
    }
    const removed = images.length - failures.size
    const failed = ids.flatMap((artwork_id) => {
      const image = art.get(artwork_id)
      if (!image) return { artwork_id, reason: 'Not in this collection any more.' }
      return failures.has(image) ? { artwork_id, reason: assistantErrorText(failures.get(image)) } : []
    })
    if (removed === 0 && failed[0]) {
      throw new Error(`Couldn't remove anything from "${collection.name}": ${failed[0].reason}`)
    }
    return { removed, collection: collection.name, ...(failed.length > 0 && { failed }) }
  },
}
