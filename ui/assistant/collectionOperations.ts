import type { Artwork } from '../../shared/artwork'
import { tileUrlOf } from '../../shared/artworkReaders'
import { isSameOriginal } from '../../shared/sameOriginal'
import { COLLECTION_COLORS } from '../../shared/collectionColors'
import { SerialQueue } from '../../shared/serialQueue'
import type { TvKey } from '../../shared/tvKeys'
import { hostBridge } from '../bridge'
import { toCollectionImageData } from '../collections/adding/toCollectionImageData'
import { getCollectionDisplayImages } from '../collections/records/collectionDisplayImages'
import { defaultCollection } from '../collections/records/libraryRecords'
import { isMissingFromAccount, missingFromAccountMessage } from '../collections/records/missingFromAccount'
import { isNotFullyLoaded, notFullyLoadedMessage } from '../collections/records/notFullyLoaded'
import type { UserCollection } from '../collections/userCollection'
import { appStore } from '../appStore'
import { assistantErrorText, withFailureExplained } from './assistantErrorText'
import type { Operations } from '../shell/hostRequests'
import { findCollectionForAssistant, loadLatestCollections } from './loadedUserData'

const DEFAULT_COLLECTION_EMOJI = defaultCollection.emoji
const DEFAULT_COLLECTION_COLOR = COLLECTION_COLORS.red

const PREVIEWED_OF_A_DELETION = 6
const THUMBNAIL_EDGE = 480
/**
 * The AI app gets its answer at the latest this long after the start of a sync, because the whole sync may take
 * minutes. A sync that is refused fails earlier, and the AI app then gets the reason.
 */
const REFUSAL_MS = 500

/** Creates collections one after another, so that two calls with the same name create only one collection. */
const creations = new SerialQueue()

const collectionActions = () => appStore.getActions().userCollections

const artworkImageUrl = ({ urls }: Artwork) => urls?.full || urls?.regular || null
const artworkTitle = ({ title, metadata }: Artwork) => title || metadata?.title || null
const artworkCredit = ({ username, metadata }: Artwork) =>
  username || metadata?.username || metadata?.artist_name || null

const described = (artwork: Artwork) => ({
  artwork_id: String(artwork.id),
  title: artworkTitle(artwork),
  credit: artworkCredit(artwork),
  thumbnail: tileUrlOf(artwork),
})

const isManagedCollection = ({ isProtected, isSystemCollection }: UserCollection) =>
  isProtected || isSystemCollection

function assertNotManaged(collection: UserCollection, change: string): void {
  if (isManagedCollection(collection)) {
    throw new Error(`"${collection.name}" is managed by Orvella and can't be ${change}.`)
  }
}

function assertOnAccount(collection: UserCollection, action: string): void {
  if (isMissingFromAccount(collection)) throw new Error(missingFromAccountMessage(collection, action))
}

function assertFullyLoaded(collection: UserCollection): void {
  if (isNotFullyLoaded(collection)) throw new Error(notFullyLoadedMessage)
}

/** Tells the AI app if a collection may hold more artworks than the answer says. */
const noteIfNotLoaded = (collection: UserCollection) =>
  isNotFullyLoaded(collection) && {
    incomplete: "Couldn't load all of its artworks, so it may hold more. Try again in a moment.",
  }

const isSameName = (left: unknown, right: unknown) =>
  String(left).trim().toLowerCase() === String(right).trim().toLowerCase()

const artById = (collection: UserCollection) =>
  new Map(getCollectionDisplayImages(collection).map((artwork) => [String(artwork.id), artwork]))

const listOf = (value: unknown): string[] => (Array.isArray(value) ? value.map(String) : [])

const given = (value: unknown): string | undefined => (value == null ? undefined : String(value))

/**
 * The time in the last id that `newFileId` has returned. If two files are added in the same millisecond, the second id
 * gets a later time, so that each id is unique.
 */
let lastFileAt = 0
const newFileId = () => `local-${(lastFileAt = Math.max(Date.now(), lastFileAt + 1))}`

function noteOf(isSignedIn: boolean): string | null {
  if (!isSignedIn) {
    return 'Signed out, so only collections stored on this computer are listed. Sign in to Orvella to see the rest.'
  }
  return appStore.getState().userCollections.hasLoaded
    ? null
    : "Couldn't load the account's collections, so only those on this computer are listed. Try again in a moment."
}

/**
 * The catalogue pictures that AI apps have removed from collections, by id. If the user changes their mind, an AI app
 * can add them again.
 */
const removedArt = new Map<string, Artwork>()

async function findArtwork({ collectionId, artworkId }: Record<string, unknown>): Promise<Artwork> {
  const collection = await findCollectionForAssistant(collectionId)
  const id = String(artworkId)
  const artwork = artById(collection).get(id) ?? removedArt.get(id)
  if (!artwork) throw new Error(`This artwork isn't in "${collection.name}" any more.`)
  return artwork
}

/** Works with the user's collections, through the same store actions as the window's screens. */
export const collectionOperations: Operations = {
  async listCollections() {
    const collections = await loadLatestCollections()
    const { isAuthenticated } = appStore.getState().auth
    const note = noteOf(isAuthenticated)
    return {
      signed_in: isAuthenticated,
      ...(note && { note }),
      collections: collections.map((collection) => ({
        collection_id: collection.id,
        name: collection.name,
        emoji: collection.emoji || null,
        color: collection.color || null,
        artworks: getCollectionDisplayImages(collection).length,
        ...noteIfNotLoaded(collection),
        on_this_computer_only: Boolean(collection.isLocalOnly),
        ...(isMissingFromAccount(collection) && { missing_from_account: true, can_add_art: false }),
        ...(isManagedCollection(collection) && { can_edit: false }),
        published_to_community: Boolean(collection.isPublic),
      })),
    }
  },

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
      ...noteIfNotLoaded(collection),
      artworks: artworks.slice(start, start + count).map((artwork) => ({
        ...described(artwork),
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
    const image = copyOf
      ? toCollectionImageData(await findArtwork(copyOf as Record<string, unknown>))
      : (imageData as Artwork)
    const collection = await findCollectionForAssistant(collectionId)
    assertOnAccount(collection, 'add art to it')
    const { name } = collection
    const isThere = collection.images.some(
      (row) =>
        isSameOriginal(row.original, image.original) &&
        (row.variantKey || null) === (image.variantKey || null),
    )
    if (isThere) return { added: false, already_in_collection: true, collection: name }
    await withFailureExplained(
      `Couldn't add it to "${name}"`,
      collectionActions().addImageThunk({ collectionId: collection.id, imageData: image }),
    )
    return { added: true, collection: name }
  },

  async addLocalArt({ collectionId, path, title }) {
    const collection = await findCollectionForAssistant(collectionId)
    assertOnAccount(collection, 'add art to it')
    const localPath = String(path)
    const add = async () => {
      const [{ width, height }, small] = await Promise.all([
        hostBridge.image.getDimensions(localPath),
        hostBridge.image.createThumbnail(localPath, THUMBNAIL_EDGE),
      ])
      const thumbnail = small ? `data:image/jpeg;base64,${small}` : null
      const imageData: Artwork = {
        id: newFileId(),
        original: null,
        localPath,
        width,
        height,
        title: given(title) || 'Untitled',
        urls: { regular: thumbnail, thumb: thumbnail },
      }
      return collectionActions().addImageThunk({ collectionId: collection.id, imageData })
    }
    await withFailureExplained(`Couldn't add it to "${collection.name}"`, add())
    return { added: true, collection: collection.name, kept_on_this_computer: true }
  },

  async describeArt({ collectionId, artworkIds }) {
    const collection = await findCollectionForAssistant(collectionId)
    const art = artById(collection)
    const ids = listOf(artworkIds)
    return {
      name: collection.name,
      artworks: ids.flatMap((id) => (art.has(id) ? [described(art.get(id)!)] : [])),
      not_found: ids.filter((id) => !art.has(id)),
    }
  },

  async removeArt({ collectionId, artworkIds }) {
    const collection = await findCollectionForAssistant(collectionId)
    const art = artById(collection)
    const ids = [...new Set(listOf(artworkIds))]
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

  createCollection: ({ name: wanted, emoji, description, color }) =>
    creations.run(async () => {
      const name = String(wanted ?? '').trim()
      const existing = (await loadLatestCollections()).find((one) => isSameName(one.name, name))
      if (existing) {
        return { created: false, already_exists: true, collection_id: existing.id, name: existing.name }
      }
      const collection = {
        name,
        emoji: given(emoji) || DEFAULT_COLLECTION_EMOJI,
        description: given(description) ?? '',
        color: given(color) || DEFAULT_COLLECTION_COLOR,
        images: [],
      }
      const created = await withFailureExplained(
        `Couldn't create "${name}"`,
        collectionActions().saveCollection(collection),
      )
      return {
        created: true,
        collection_id: created.id,
        name,
        ...(created.isLocalOnly && {
          note: 'Signed out, so it is saved on this computer only. It moves to the account when the person signs in.',
        }),
      }
    }),

  async updateCollection({ collectionId, name, emoji, description, color }) {
    const collection = await findCollectionForAssistant(collectionId)
    assertNotManaged(collection, 'changed')
    assertOnAccount(collection, 'change it')
    const newName = given(name)?.trim()
    if (newName === '') throw new Error("The name can't be empty.")
    const changed = {
      ...collection,
      name: newName ?? collection.name,
      emoji: emoji == null ? collection.emoji : String(emoji) || DEFAULT_COLLECTION_EMOJI,
      description: given(description) ?? collection.description,
      color: given(color) ?? collection.color,
    }
    const saved = await withFailureExplained(
      `Couldn't update "${collection.name}"`,
      collectionActions().saveCollection(changed),
    )
    return { updated: true, collection_id: saved.id, name: saved.name }
  },

  async deleteCollection({ collectionId, confirmName }) {
    const collection = await findCollectionForAssistant(collectionId)
    const { id, name } = collection
    assertNotManaged(collection, 'deleted')
    // Without its artworks, a full collection would look empty, and the user might agree to delete it.
    assertFullyLoaded(collection)
    if (confirmName == null) {
      const artworks = getCollectionDisplayImages(collection)
      return {
        deleted: false,
        needs_confirmation: true,
        collection_id: id,
        name,
        artworks: artworks.length,
        ...(collection.isPublic && { published_to_community: true }),
        ...(collection.isLocalOnly && { on_this_computer_only: true }),
        preview: artworks.slice(0, PREVIEWED_OF_A_DELETION).map((artwork) => ({
          label: artworkTitle(artwork) ?? artworkCredit(artwork),
          thumbnail: tileUrlOf(artwork),
        })),
        next_step: `Nothing was deleted. The images are a few of its artworks. Tell the person what this would delete and ask them to confirm. If they agree, call delete_collection again with confirm_name "${name}".`,
      }
    }
    if (!isSameName(confirmName, name)) {
      throw new Error(`confirm_name doesn't match. This collection is "${name}"; nothing was deleted.`)
    }
    await withFailureExplained(`Couldn't delete "${name}"`, collectionActions().deleteCollection(id))
    return { deleted: true, name }
  },

  async syncCollection({ collectionId, tvKey }) {
    const collection = await findCollectionForAssistant(collectionId)
    const { id, name } = collection
    assertOnAccount(collection, 'sync it to a TV')
    assertFullyLoaded(collection)
    const artworks = getCollectionDisplayImages(collection).length
    if (artworks === 0) throw new Error(`${name} has no artworks to send.`)
    const sync = collectionActions().applyCollectionToTv({ collectionId: id, tvKey: tvKey as TvKey })
    sync.catch((error: unknown) => console.warn('[Assistant] collection sync failed:', error))
    const begun = new Promise((resolve) => setTimeout(resolve, REFUSAL_MS))
    await Promise.race([sync, begun]).catch((error: unknown) => {
      throw new Error(assistantErrorText(error), { cause: error })
    })
    return { started: true, collection: name, artworks }
  },
}
