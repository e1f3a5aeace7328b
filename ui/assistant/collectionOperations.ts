import { tileUrlOf } from '../../shared/artwork/artworkReaders'
import { COLLECTION_COLORS } from '../../shared/collectionColors'
import { SerialQueue } from '../../shared/serialQueue'
import type { TvKey } from '../../shared/tvKeys'
import { getCollectionDisplayImages } from '../collections/records/collectionDisplayImages'
import { defaultCollection } from '../collections/records/libraryRecords'
import { isMissingFromAccount } from '../collections/records/missingFromAccount'
import type { UserCollection } from '../collections/userCollection'
import { appStore } from '../appStore'
import { assistantErrorText, withFailureExplained } from './assistantErrorText'
import type { Operations } from '../shell/hostRequests'
import { findCollectionForAssistant, loadLatestCollections } from './loadedUserData'
import { artworkCredit, artworkTitle } from './collectionArtOperations'
import {
  assertFullyLoaded,
  assertNotMissingFromAccount,
  incompleteFieldIfNotLoaded,
} from './collectionChecks'

const DEFAULT_COLLECTION_EMOJI = defaultCollection.emoji
const DEFAULT_COLLECTION_COLOR = COLLECTION_COLORS.red

const MOST_DELETION_PREVIEWS = 6
/**
 * The AI app gets its answer at the latest this long after the start of a sync, because the whole sync may take
 * minutes. A sync that is refused fails earlier, and the AI app then gets the reason.
 */
const REFUSAL_MS = 500

/** Creates collections one after another, so that two calls with the same name create only one collection. */
const creations = new SerialQueue()

const collectionActions = () => appStore.getActions().userCollections

const isManagedCollection = ({ isProtected, isSystemCollection }: UserCollection) =>
  isProtected || isSystemCollection

function assertNotManaged(collection: UserCollection, change: string): void {
  if (isManagedCollection(collection)) {
    throw new Error(`"${collection.name}" is managed by Orvella and can't be ${change}.`)
  }
}

const isSameName = (left: unknown, right: unknown) =>
  String(left).trim().toLowerCase() === String(right).trim().toLowerCase()

const textIfGiven = (value: unknown): string | undefined => (value == null ? undefined : String(value))

function noteIfListIsIncomplete(isSignedIn: boolean): string | null {
  if (!isSignedIn) {
    return 'Signed out, so only collections stored on this computer are listed. Sign in to Orvella to see the rest.'
  }
  return appStore.getState().userCollections.hasLoaded
    ? null
    : "Couldn't load the account's collections, so only those on this computer are listed. Try again in a moment."
}

/** Works with the user's collections, through the same store actions as the window's screens. */
export const collectionOperations: Operations = {
  async listCollections() {
    const collections = await loadLatestCollections()
    const { isAuthenticated } = appStore.getState().auth
    const note = noteIfListIsIncomplete(isAuthenticated)
    return {
      signed_in: isAuthenticated,
      ...(note && { note }),
      collections: collections.map((collection) => ({
        collection_id: collection.id,
        name: collection.name,
        emoji: collection.emoji || null,
        color: collection.color || null,
        artworks: getCollectionDisplayImages(collection).length,
        ...incompleteFieldIfNotLoaded(collection),
        on_this_computer_only: Boolean(collection.isLocalOnly),
        ...(isMissingFromAccount(collection) && { missing_from_account: true, can_add_art: false }),
        ...(isManagedCollection(collection) && { can_edit: false }),
        published_to_community: Boolean(collection.isPublic),
      })),
    }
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
        emoji: textIfGiven(emoji) || DEFAULT_COLLECTION_EMOJI,
        description: textIfGiven(description) ?? '',
        color: textIfGiven(color) || DEFAULT_COLLECTION_COLOR,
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
    assertNotMissingFromAccount(collection, 'change it')
    const newName = textIfGiven(name)?.trim()
    if (newName === '') throw new Error("The name can't be empty.")
    const changed = {
      ...collection,
      name: newName ?? collection.name,
      emoji: emoji == null ? collection.emoji : String(emoji) || DEFAULT_COLLECTION_EMOJI,
      description: textIfGiven(description) ?? collection.description,
      color: textIfGiven(color) ?? collection.color,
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
        preview: artworks.slice(0, MOST_DELETION_PREVIEWS).map((artwork) => ({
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
    assertNotMissingFromAccount(collection, 'sync it to a TV')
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
